import { Cell } from '../../../../design-system'
import { useText } from '../../../../l10n'
import {
  openNewPocketSheet,
  openPocketEditor,
  PocketBagBadge,
  PocketNumberLabel,
  PocketVerificationBar,
} from '../../../pockets'
import { showHowPocketsScanSheet, showHowToScanSheet } from '../../../scanner'
import type { Section } from '../section'
import styles from '../showcase.module.css'

/** Scanning tips, and the dialogs and labels for pockets. */
export const guides: Section = {
  title: 'Guides and pockets',
  view: function Guides() {
    const t = useText()
    return (
      <div className={styles.stack}>
        <div className={styles.list}>
          <Cell hasArrow onClick={() => void showHowToScanSheet('light')}>
            {t('Quick Play scanning tips')}
          </Cell>
          <Cell hasArrow onClick={() => void showHowToScanSheet('dark')}>
            {t('Quick Play scanning tips')}, dark
          </Cell>
          <Cell hasArrow onClick={() => void showHowPocketsScanSheet()}>
            {t('Pockets scanning tips')}
          </Cell>
          <Cell hasArrow onClick={() => void openNewPocketSheet(8)}>
            {t('New pocket')}
          </Cell>
          <Cell hasArrow onClick={() => void openPocketEditor({ number: 12, name: 'Wheels' })}>
            {t('Edit number and label')}
          </Cell>
        </div>
        <div className={styles.row}>
          <PocketBagBadge width={80} height={100}>
            <PocketNumberLabel value={12} />
          </PocketBagBadge>
          <PocketNumberLabel value={7} size="m" />
          <PocketNumberLabel value={128} size="s" />
          {[0, 0.5, 0.8, 0.81].map((share) => (
            <PocketVerificationBar key={share} done={share} total={1} />
          ))}
        </div>
      </div>
    )
  },
}
