import { useNavigator } from '../../../core/navigation/navigator'
import { openScanner } from '../../../core/navigation/open-scanner'
import { useStateOf } from '../../../core/use-state-of'
import { IconButton, TopBar } from '../../../design-system'
import { useText } from '../../../l10n'
import { PartEditTip } from '../../part-tips'
import { openExportSheet } from '../../pockets'
import type { MyPartsBloc } from './my-parts-bloc'
import styles from './my-parts-page.module.css'
import { PartsCabinet } from './parts-cabinet'

/** Shows the parts from all pockets, by group and category. */
export function MyPartsPage({ parts }: { parts: MyPartsBloc }) {
  const t = useText()
  const navigator = useNavigator()
  const { services } = parts
  const { status, ownPartCount, ownScans } = useStateOf(services.scans)
  const isCountKnown = status === 'success' || ownScans.length > 0
  const areCellsShown = useStateOf(
    parts.browser,
    ({ category, results }) => category !== '' || results !== null,
  )
  return (
    <PartEditTip tips={services.tips} type="partLocator" isDue={areCellsShown} targetSelector="[data-mark]">
      <div className={styles.page}>
        <PartsCabinet
          parts={parts}
          onPartTap={(part) => {
            const { partNumber, userQuantity: count } = part
            void navigator.push('/partScreen', { partNumber, part, count })
          }}
          onScanTap={() => openScanner(navigator, { mode: 'multiscan', source: 'pockets_workshop' }, 'over')}
          onPocketTap={(scanId) => void navigator.push('/scan', { scanId })}
        >
          <TopBar
            title={isCountKnown && t('partsCount', { count: ownPartCount })}
            backTestId="photoScreenBackButton"
            onBack={() => navigator.pop()}
          >
            {ownScans.length > 0 && (
              <IconButton
                icon="share-m"
                label={t('Export parts')}
                onClick={() => void openExportSheet(services, ownScans)}
              />
            )}
          </TopBar>
        </PartsCabinet>
      </div>
    </PartEditTip>
  )
}
