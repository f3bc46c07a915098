import { throwUnlessApiError } from '../../core/api/api'
import type { PickServices } from '../../core/services'
import { fetchOwnPhoto } from './api'
import { deleteCraft } from './delete-craft'
import { pendingPhotos } from './pending-photos'

type Services = PickServices<'api' | 'auth' | 'config' | 'events'>

/**
 * Deletes a photo that could not be posted. If only the response to its upload was lost, the server has
 * posted it, so this also deletes the post, as soon as the server is reachable.
 */
export async function discardPhoto(services: Services, key: string): Promise<void> {
  await pendingPhotos.discard(key)
  void deleteDiscardedPosts(services, false)
}

/** Deletes the posts of discarded photos that `discardPhoto` could not delete yet. */
export function watchDiscardedPhotos(services: Services): void {
  services.events.on('ConnectionRestored', () => void deleteDiscardedPosts(services, false))
  void deleteDiscardedPosts(services, true)
}

/**
 * `isFinal`: whether to forget photos that the server doesn't have. Until the next start, it may still be
 * saving them.
 */
async function deleteDiscardedPosts(services: Services, isFinal: boolean): Promise<void> {
  for (const { key, ideaId, hash } of await pendingPhotos.findDiscarded(services.auth.state.userId))
    try {
      const posted = await fetchOwnPhoto(services, ideaId, hash)
      // The key is gone if the user is posting the same photo again.
      if (posted && (await pendingPhotos.read(key))) await deleteCraft(services, posted.craft.id)
      if (posted || isFinal) await pendingPhotos.delete(key)
    } catch (error) {
      throwUnlessApiError(error)
    }
}
