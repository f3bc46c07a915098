import { encodeQR } from 'qr'
import { useMemo } from 'react'
import { countBricks, type ScanSummary } from '../../../core/models/scan-summary'
import { LoadedBloc } from '../../../core/loaded-bloc'
import type { PickServices } from '../../../core/services'
import { onChange } from '../../../core/state-holder'
import { webUrl } from '../../../core/settings/app-config'
import { useStateHolder } from '../../../core/use-state-of'
import {
  AppImage,
  Icon,
  type IconName,
  openSheet,
  PrimaryButton,
  showErrorToast,
} from '../../../design-system'
import { getText, useText } from '../../../l10n'
import { shareLink } from '../../../platform/share'
import { showLinkCopiedToast } from '../../share'
import { fetchExportPreviewId } from './api'
import styles from './transfer-sheet.module.css'

interface Transfer {
  readonly exportId: string
  readonly pockets: readonly ScanSummary[]
}

type Services = PickServices<'api' | 'config' | 'events' | 'scans' | 'userParts'>

const pollIntervalMs = 3000

/**
 * Shows the QR code and the link with which another user accepts the pockets. Closes and returns true as soon
 * as the transfer has been accepted, or cancelled on another phone.
 */
export async function openTransferSheet(services: Services, transfer: Transfer): Promise<boolean> {
  const { scans, userParts } = services
  let close: (isGone: true) => void
  const pollTimer = setInterval(() => void userParts.checkOtherDevices(), pollIntervalMs)
  const unsubscribe = onChange(
    scans,
    ({ exportGroups, ownScans }) => {
      if (transfer.exportId in exportGroups) return 'offered'
      const isOwn = ownScans.some(({ id }) => id === transfer.pockets[0]?.id)
      // The pockets are still in `ownScans` until they have been reloaded after the offer.
      return isOwn ? 'notOffered' : 'accepted'
    },
    (status) => status === 'offered' || close(true),
  )
  const isGone = await openSheet<true>(
    (closeSheet) => {
      close = closeSheet
      return <TransferSheet services={services} {...transfer} />
    },
    { label: getText()('Transfer via QR'), background: 'grey' },
  )
  clearInterval(pollTimer)
  unsubscribe()
  return isGone ?? false
}

function TransferSheet({ services, exportId, pockets }: Transfer & { services: Services }) {
  const t = useText()
  const { api, config, events } = services
  // Another user who opens this link can accept the pockets.
  const link = webUrl(config, 'export', exportId)
  const qrCode = useMemo(
    () => `data:image/svg+xml,${encodeURIComponent(encodeQR(link, 'svg', { ecc: 'low', border: 1 }))}`,
    [link],
  )
  const bricks = countBricks(pockets)

  // Loaded in advance, because Safari lets a page copy a link only directly after a tap.
  const preview = useStateHolder(() => new LoadedBloc(events, () => fetchExportPreviewId(api, exportId)))

  const share = async (url: string) => {
    const outcome = await shareLink(url).catch(showErrorToast)
    if (outcome === 'copied') showLinkCopiedToast()
  }
  const sharePreview = async () => {
    if (!preview.state.data) await preview.load()
    const { data } = preview.state
    if (data) await share(webUrl(config, 'offer', data))
    else showErrorToast()
  }

  return (
    <div className={styles.sheet}>
      <div className={styles.card}>
        <img src={qrCode} alt="qr code" className={styles.code} />
        <div className={styles.summary}>
          <div>
            <p className="medium-16">{t('scansCount', { count: pockets.length })}</p>
            <p className={styles.count}>{t('bricksCount', { count: bricks })}</p>
          </div>
          <span className={styles.photos}>
            {pockets.slice(0, 5).map((pocket) => (
              <AppImage key={pocket.id} src={pocket.previewUrl} alt="" fit="cover" />
            ))}
          </span>
        </div>
      </div>
      <h2 className={styles.title}>{t('Preview and transfer \nyour scans')}</h2>
      <Explanation icon="link-pom">
        {t("Share preview with anyone, who wants to discover what's inside your scans")}
      </Explanation>
      <Explanation icon="share-M-thin">
        {t(
          'Pass the scans by showing QR code or sending the "Transfer" link. As soon as transfer is done, the scans will disappear from your account.',
        )}
      </Explanation>
      <div className={styles.actions}>
        <PrimaryButton icon="transfer_icon_m" onClick={() => void share(link)}>
          {t('Transfer')}
        </PrimaryButton>
        <PrimaryButton tone="white" icon="link-m" onClick={() => void sharePreview()}>
          {t('Preview')}
        </PrimaryButton>
      </div>
    </div>
  )
}

function Explanation({ icon, children }: { icon: IconName; children: string }) {
  return (
    <p className={styles.explanation}>
      <Icon name={icon} colour="var(--ink-faint)" />
      {children}
    </p>
  )
}
