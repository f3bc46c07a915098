import { throwUnlessApiError } from '../../core/api/api'
import type { PickServices } from '../../core/services'
import { deleteCraft } from './delete-craft'
import { FindPostedPhoto } from './operations.generated'
import { pendingPhotos } from './pending-photos'

type Services = PickServices<'api' | 'auth' | 'events'>

/**
 * Deletes a photo that could not be posted. If only the response to its upload was lost, the server has posted
 * it, so this also deletes the post, as soon as the server is reachable.
 */
export async function discardPhoto(services: Services, key: string): Promise<void> {
  await pendingPhotos.discard(key)
  void deleteDiscardedPosts(services, false)
}

/** Deletes the posts of discarded photos that `discardPhoto` could not delete yet. */
export function watchDiscardedPhotos(services: Services): void {
  const retry = () => void deleteDiscardedPosts(services, true)
  services.events.on('ConnectionRestored', retry)
  retry()
}

/**
 * `isFinal`: whether to forget photos that the server doesn't have. Right after an upload has failed, the
 * server may still be saving its photo.
 */
async function deleteDiscardedPosts(services: Services, isFinal: boolean): Promise<void> {
  for (const { key, ideaId, hash } of await pendingPhotos.findDiscarded(services.auth.state.userId))
    try {
      const variables = { buildable_id: ideaId, photo_hash: hash }
      const { user_buildable_craft: post } = await services.api.request(FindPostedPhoto, variables)
      // The key is gone if the user is posting the same photo again.
      if (post && (await pendingPhotos.read(key))) await deleteCraft(services, post.id)
      if (post || isFinal) await pendingPhotos.delete(key)
    } catch (error) {
      throwUnlessApiError(error)
    }
}
