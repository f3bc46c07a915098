import { useEffect } from 'react'
import type { AnalyticsSource } from '../../../core/analytics/source'
import { useNavigator } from '../../../core/navigation/navigator'
import { openScanner } from '../../../core/navigation/open-scanner'
import { useBackHandler } from '../../../core/navigation/use-back-handler'
import { useStateOf } from '../../../core/use-state-of'
import { ErrorState, FloatingFooter, Grid, IconButton, Loader, PrimaryButton } from '../../../design-system'
import { useText } from '../../../l10n'
import { setStatusBar } from '../../../platform/screen'
import { PartsSourceButton } from '../../parts-source'
import { ReviewedPercentage } from '../pocket-badge'
import { PendingTransfer } from './pending-transfer'
import { PocketThumbnail } from './pocket-thumbnail'
import { exportOrTransfer, receivePockets, showTransfer, cancelTransfer } from './pockets-actions'
import type { PocketsBloc } from './pockets-bloc'
import styles from './pockets-page.module.css'

/** With more pockets than this, the button "Craft pocket" is repeated at the end of the list. */
const maxPocketsOnScreen = 8

/**
 * Lists the user's pockets, the highest number first. Here they can also be exported, and transferred to or
 * received from other users.
 */
export function PocketsPage({ page }: { page: PocketsBloc }) {
  const t = useText()
  const navigator = useNavigator()
  const { services } = page
  const { status, ownScans, exportGroups, ownPartCount, ownVerifiedPartCount } = useStateOf(services.scans)
  const { exportType, pickedIds, isBusy } = useStateOf(page)
  const isPicking = exportType !== null
  const transfers = Object.entries(exportGroups)
  const isEmpty = ownScans.length + transfers.length === 0
  const isLoaded = status === 'success' || !isEmpty
  useEffect(() => setStatusBar('#ebe7e6'), [])
  useBackHandler(isPicking, () => page.pickingEnded())

  const openPocketScanner = (source: AnalyticsSource) =>
    openScanner(navigator, { mode: 'multiscan', source }, 'over')

  return (
    <div className={styles.page}>
      <div className={styles.scroll}>
        <header className={styles.header}>
          <IconButton icon="back-m" label={t('Back')} onClick={() => navigator.pop()} />
          <h1 className="medium-23">{t('My pockets')}</h1>
        </header>
        <div className={styles.actions} inert={isPicking}>
          {/* Without any pockets, the large button below replaces this one. */}
          {!isEmpty && (
            <PrimaryButton
              size="s"
              icon="multiscan-data-source"
              onClick={() => openPocketScanner('pockets_scans_feed_action')}
            >
              {t('Craft pocket')}
            </PrimaryButton>
          )}
          {ownScans.length > 0 && (
            <PrimaryButton
              size="s"
              tone="ink"
              icon="transfer_icon_m"
              onClick={() => page.pickingStarted('transfer')}
            >
              {t('Transfer')}
            </PrimaryButton>
          )}
          <PrimaryButton size="s" tone="ink" icon="qr_m_thin" onClick={() => void receivePockets(services)}>
            {t('Receive')}
          </PrimaryButton>
          {ownScans.length > 0 && (
            <PrimaryButton
              size="s"
              tone="ink"
              icon="share-M-thin"
              onClick={() => page.pickingStarted('file')}
            >
              {t('Export')}
            </PrimaryButton>
          )}
        </div>

        {status === 'error' && <ErrorState compact={isLoaded} onRetry={() => void services.scans.retry()} />}
        {!isLoaded && status !== 'error' && <Loader placement="page" />}
        {isLoaded && isEmpty && (
          <div className={styles.emptyState}>
            <PartsSourceButton
              mode="multiscan"
              size={120}
              label={t('Craft a pocket')}
              onTap={() => openPocketScanner('pockets_scans_feed')}
            />
            <h2 className="medium-19">{t('Craft a pocket')}</h2>
            <p className={styles.invitation}>
              {t('Scan your bricks bunch by bunch, put in bags and use them all to build big')}
            </p>
          </div>
        )}
        {ownPartCount > 0 && (
          <ReviewedPercentage done={ownVerifiedPartCount} total={ownPartCount} className={styles.reviewed} />
        )}
        <Grid columns={3} wideColumns={5} gap={16} rowGap={25} className={styles.pockets}>
          {ownScans.map((pocket, index) => (
            <PocketThumbnail
              key={pocket.id}
              pocket={pocket}
              isPicked={isPicking ? pickedIds.includes(pocket.id) : undefined}
              testId={`pmScansFeedScan_${index}`}
              onTap={() =>
                isPicking ? page.scanToggled(pocket.id) : void navigator.push('/scan', { scanId: pocket.id })
              }
            />
          ))}
        </Grid>

        {!isPicking &&
          transfers.map(([exportId, pockets]) => (
            <PendingTransfer
              key={exportId}
              pockets={pockets}
              isBusy={isBusy}
              onCancel={() => void cancelTransfer(page, exportId)}
              onShow={() => void showTransfer(page, exportId, pockets)}
            />
          ))}
        {ownScans.length > maxPocketsOnScreen && !isPicking && (
          <PrimaryButton
            wide
            icon="multiscan-data-source"
            className={styles.bottomButton}
            onClick={() => openPocketScanner('pockets_scans_feed')}
          >
            {t('Craft pocket')}
          </PrimaryButton>
        )}
      </div>
      {isPicking && (
        <FloatingFooter background="var(--grey-2)">
          <PrimaryButton tone="grey" disabled={isBusy} onClick={() => page.pickingEnded()}>
            {t('Cancel')}
          </PrimaryButton>
          <PrimaryButton
            disabled={pickedIds.length === 0}
            isLoading={isBusy}
            onClick={() => void exportOrTransfer(page)}
          >
            {t(exportType === 'transfer' ? 'Transfer' : 'Export')}
          </PrimaryButton>
        </FloatingFooter>
      )}
    </div>
  )
}
