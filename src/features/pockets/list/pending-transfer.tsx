import { countBricks, type ScanSummary } from '../../../core/models/scan-summary'
import { Grid, PrimaryButton } from '../../../design-system'
import { useText } from '../../../l10n'
import styles from './pending-transfer.module.css'
import { PocketThumbnail } from './pocket-thumbnail'

interface PendingTransferProps {
  pockets: readonly ScanSummary[]
  isBusy: boolean
  onCancel: () => void
  onShow: () => void
}

/**
 * Pockets that are offered to another user but not accepted yet, with buttons to show the QR code again and
 * to cancel the transfer.
 */
export function PendingTransfer({ pockets, isBusy, onCancel, onShow }: PendingTransferProps) {
  const t = useText()
  const bricks = countBricks(pockets)
  return (
    <section className={styles.transfer} inert={isBusy}>
      <h2 className="medium-23">{t('Being transferred')}</h2>
      <p className={styles.summary}>{t('pocketsAndBricksCount', { pockets: pockets.length, bricks })}</p>
      <div className={styles.buttons}>
        <PrimaryButton size="s" tone="ink" onClick={onCancel}>
          {t('Cancel')}
        </PrimaryButton>
        <PrimaryButton size="s" icon="transfer_icon_m" onClick={onShow}>
          {t('Transfer')}
        </PrimaryButton>
      </div>
      <Grid columns={3} wideColumns={5} gap={16} rowGap={25}>
        {pockets.map((pocket) => (
          <PocketThumbnail key={pocket.id} pocket={pocket} />
        ))}
      </Grid>
    </section>
  )
}
