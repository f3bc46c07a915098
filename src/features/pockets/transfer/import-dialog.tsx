import { type CSSProperties, type ReactNode, useState } from 'react'
import { throwUnlessApiError } from '../../../core/api/api'
import { useStateOf } from '../../../core/use-state-of'
import { AppImage, Cell, Dialog, Loader, openDialog } from '../../../design-system'
import { useText } from '../../../l10n'
import styles from './import-dialog.module.css'
import { OfferedScansBloc, type TransferServices } from './offered-scans-bloc'

const openExportIds = new Set<string>()

/**
 * Shows the pockets of a transfer, and lets the user accept them. Does nothing if the dialog for this
 * transfer is already open.
 */
export async function openImportDialog(services: TransferServices, exportId: string): Promise<void> {
  if (openExportIds.has(exportId)) return
  openExportIds.add(exportId)
  const offered = new OfferedScansBloc(services, exportId)
  await openDialog((close) => <ImportDialog offered={offered} onClose={close} />)
  offered.close()
  openExportIds.delete(exportId)
}

function ImportDialog({ offered, onClose }: { offered: OfferedScansBloc; onClose: () => void }) {
  const t = useText()
  const { status, data } = useStateOf(offered)
  const [acceptStatus, setAcceptStatus] = useState<'idle' | 'pending' | 'failed'>('idle')

  const accept = async () => {
    if (acceptStatus === 'pending') return
    setAcceptStatus('pending')
    try {
      await offered.importAccepted()
      onClose()
    } catch (error) {
      setAcceptStatus('failed')
      throwUnlessApiError(error)
      // Loads the transfer again: another user may have accepted the pockets, or the sender may have
      // cancelled.
      if (error.kind === 'refused') void offered.load()
    }
  }
  // Each dialog has its own `key`, so that the focused button doesn't turn into another one.
  const notNowCell = (
    <Cell isCentred onClick={onClose}>
      {t('Not now')}
    </Cell>
  )

  if (!data)
    return status === 'error' ? (
      <Dialog key="error" title={t('Something went wrong')}>
        <Cell isCentred tone="orange" onClick={() => void offered.retry()}>
          {t('Try again')}
        </Cell>
        {notNowCell}
      </Dialog>
    ) : (
      <Dialog key="loading" title={t('Receive scans')} picture={<PictureArea>{<Loader />}</PictureArea>}>
        {notNowCell}
      </Dialog>
    )

  const unavailableTitle = !data.scanCount
    ? t(
        offered.isValidCode
          ? 'These scans have been transferred or taken back'
          : 'There are no scans behind this code',
      )
    : offered.isOwn && t('These scans are already yours')
  if (unavailableTitle)
    return (
      <Dialog
        key="unavailable"
        title={unavailableTitle}
        picture={data.scanCount > 0 && <PhotoFan photos={data.imageUrls} />}
      >
        <Cell isCentred onClick={onClose}>
          {t('Close')}
        </Cell>
      </Dialog>
    )

  return (
    <Dialog
      key="offer"
      title={t('Somebody is giving you their bricks')}
      text={
        acceptStatus === 'failed' ? (
          <span role="alert">{t('Something went wrong')}</span>
        ) : (
          <>
            {t('scansCount', { count: data.scanCount })}
            <br />
            {t('bricksCount', { count: data.partCount })}
            {offered.isOnlyForBrowser && (
              <>
                <br />
                {t('The app on your home screen shows these bricks once you sign in there and here')}
              </>
            )}
          </>
        )
      }
      picture={<PhotoFan photos={data.imageUrls} />}
    >
      <Cell isCentred tone="orange" isLoading={acceptStatus === 'pending'} onClick={() => void accept()}>
        {acceptStatus === 'failed' ? t('Try again') : t('Receive')}
      </Cell>
      {notNowCell}
    </Dialog>
  )
}

function PictureArea({ children }: { children: ReactNode }) {
  return <span className={styles.pictureArea}>{children}</span>
}

/** Shows up to five photos, spread like a hand of cards. */
function PhotoFan({ photos }: { photos: readonly string[] }) {
  const cards = photos.slice(0, 5)
  return (
    <span className={styles.fan} style={{ '--count': cards.length } as CSSProperties}>
      {cards.map((photo, index) => (
        <AppImage key={index} src={photo} alt="" fit="cover" style={{ '--index': index } as CSSProperties} />
      ))}
    </span>
  )
}
