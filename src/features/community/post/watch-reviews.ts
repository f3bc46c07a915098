import { throwUnlessApiError } from '../../../core/api/api'
import type { PickServices } from '../../../core/services'

/** Polling interval, which grows from the minimum to the maximum the longer a review takes. */
const minIntervalMs = 5_000
const maxIntervalMs = 60_000

/**
 * Polls the user's new photos until they are approved, so that their "Public soon" badge disappears by
 * itself.
 */
export function watchReviews({ api, events, status }: PickServices<'api' | 'events' | 'status'>): void {
  const pendingIds = new Set<string>()
  let intervalMs = minIntervalMs
  let timer: ReturnType<typeof setTimeout> | undefined

  const poll = async () => {
    // Loaded only now, because the first screen doesn't need it. Offline, the next poll tries again.
    const postsApi = await import('./posts-api').catch(() => undefined)
    if (postsApi && status.state.visibility === 'foreground')
      for (const id of pendingIds) {
        const post = await postsApi.fetchPost(api, id).catch(throwUnlessApiError)
        if (post) events.send('CraftsUpdated', { posts: [post] })
        if (post === null) events.send('CraftHidden', { id })
      }
    intervalMs = Math.min(intervalMs * 1.2, maxIntervalMs)
    schedulePoll()
  }
  const schedulePoll = () => {
    clearTimeout(timer)
    if (pendingIds.size) timer = setTimeout(() => void poll(), intervalMs)
  }

  events.on('CraftsUpdated', ({ posts }) => {
    for (const { id, author, reviewStatus } of posts) {
      if (reviewStatus !== 'PENDING' || !author?.isCurrentUser) pendingIds.delete(id)
      else if (!pendingIds.has(id)) {
        pendingIds.add(id)
        intervalMs = minIntervalMs
        schedulePoll()
      }
    }
  })
  events.on('CraftHidden', ({ id }) => pendingIds.delete(id))
  events.on('UserChanged', () => pendingIds.clear())
}
