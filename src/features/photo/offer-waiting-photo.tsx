import type { Use } from '../../core/services'
import { Cell, FinalCell, MessageBlock, openActionMenu } from '../../design-system'
import { text } from '../../l10n'
import styles from './offer-waiting-photo.module.css'
import { waitingPhotos } from './waiting-photos'

/** Leads to a photo that the app was closed with before it was sent. Gives whether there is one. */
export async function offerWaitingPhoto({ auth, navigator }: Use<'auth' | 'navigator'>): Promise<boolean> {
  const waiting = await waitingPhotos.findOf(auth.state.userId)
  if (!waiting) return false
  const t = text()
  const title = t('Your photo is waiting')
  const address = URL.createObjectURL(waiting.photo)
  const choice = await openActionMenu<'post' | 'delete'>(
    (close) => (
      <>
        <Cell icon="camera-m-maxi" onClick={() => close('post')}>
          {t('Let’s go!')}
        </Cell>
        <FinalCell icon="delete-m" tone="red" onClick={() => close('delete')}>
          {t('Delete photo')}
        </FinalCell>
      </>
    ),
    {
      label: title,
      closeLabel: t('Later'),
      header: <MessageBlock title={title} picture={<img src={address} alt="" className={styles.photo} />} />,
    },
  )
  URL.revokeObjectURL(address)
  if (choice === 'delete') await waitingPhotos.forget(waiting.key)
  if (choice === 'post') void navigator.push(waiting.page.name, waiting.page.args)
  return true
}
