import { throwUnlessApiError } from '../../core/api/api'
import type { PickServices } from '../../core/services'
import { Cell, DestructiveCell, MessageBlock, openActionMenu } from '../../design-system'
import { getText } from '../../l10n'
import { fetchOwnPhoto } from './api'
import { discardPhoto } from './discard-photo'
import styles from './offer-pending-photo.module.css'
import { hashPhoto, type PageReference, pendingPhotos } from './pending-photos'

/**
 * If the app was closed before a photo could be posted, offers to post or delete it. Returns whether there is
 * such a photo.
 */
export async function offerPendingPhoto(
  services: PickServices<'api' | 'auth' | 'config' | 'events' | 'navigator'>,
): Promise<boolean> {
  const { auth, navigator } = services
  const pendingPhoto = await pendingPhotos.findByUser(auth.state.userId)
  if (!pendingPhoto) return false
  if (await isPosted(services, pendingPhoto)) {
    await pendingPhotos.delete(pendingPhoto.key)
    return false
  }
  // If the request has taken long, the user may be on another page or has posted the photo.
  if (!navigator.isAtRoot || !(await pendingPhotos.read(pendingPhoto.key))) return true
  const t = getText()
  const title = t('Your photo is waiting')
  const photoUrl = URL.createObjectURL(pendingPhoto.photo)
  const choice = await openActionMenu<'post' | 'delete'>(
    (close) => (
      <>
        <Cell icon="camera-m-maxi" onClick={() => close('post')}>
          {t('Let’s go!')}
        </Cell>
        <DestructiveCell icon="delete-m" tone="red" onClick={() => close('delete')}>
          {t('Delete photo')}
        </DestructiveCell>
      </>
    ),
    {
      label: title,
      closeLabel: t('Later'),
      header: <MessageBlock title={title} picture={<img src={photoUrl} alt="" className={styles.photo} />} />,
    },
  )
  URL.revokeObjectURL(photoUrl)
  if (choice === 'delete') await discardPhoto(services, pendingPhoto.key)
  if (choice === 'post') void navigator.push(pendingPhoto.page.name, pendingPhoto.page.args)
  return true
}

/** Whether the server has posted the photo, and only its response was lost. */
async function isPosted(
  services: PickServices<'api' | 'config' | 'events'>,
  { photo, page }: { readonly photo: Blob; readonly page: PageReference },
): Promise<boolean> {
  if (!('ideaId' in page.args)) return false
  const posted = await fetchOwnPhoto(services, page.args.ideaId, await hashPhoto(photo)).catch(
    throwUnlessApiError,
  )
  return Boolean(posted)
}
