import { useState } from 'react'
import type { UserPartsInfo } from '../../../core/models/user-parts-info'
import { CardFan, PrimaryButton } from '../../../design-system'
import { useText } from '../../../l10n'
import { SourceRow } from '../../parts-source'
import { sampleBacks } from '../media/samples'
import styles from './feed-page.module.css'

/** Shows which scan the puzzles are for. A tap expands it into an offer to scan another pile. */
export function SourceStrip({ parts, onScan }: { parts: UserPartsInfo; onScan: () => void }) {
  const t = useText()
  const [isOpen, setOpen] = useState(false)
  const toggle = () => setOpen(!isOpen)
  return (
    <div className={styles.source} data-open={isOpen || undefined}>
      <div className={styles.row} inert={isOpen}>
        <SourceRow mode="single" data={parts} isSelected isOpen={false} onTap={toggle} />
      </div>
      <section className={styles.offer} inert={!isOpen}>
        <CardFan backs={sampleBacks} width={72} />
        <h2 className={styles.offerTitle}>{t('Start Quick Play\nto solve Puzzles!')}</h2>
        <p className={styles.offerText}>
          {t('Puzzles are unique little games\nfor developing building skills')}
        </p>
        <div className={styles.actions}>
          <PrimaryButton size="m" tone="white" onClick={toggle}>
            {t('Hide')}
          </PrimaryButton>
          <PrimaryButton
            size="m"
            icon="scan-m"
            onClick={() => {
              toggle()
              onScan()
            }}
          >
            {t('Scan')}
          </PrimaryButton>
        </div>
      </section>
    </div>
  )
}
