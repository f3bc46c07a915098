import { throwUnlessApiError } from '../../../core/api/api'
import type { Use } from '../../../core/services'
import { fetchPost } from './posts-api'

/** In milliseconds. The longer a review takes, the less often it is asked after. */
const shortestPause = 5_000
const longestPause = 60_000

/**
 * Asks after the user's new photos until they are through their review, so that they lose its mark while the user looks
 * at them.
 */
export function watchReviews({ api, events, status }: Use<'api' | 'events' | 'status'>): void {
  const waiting = new Set<string>()
  let pause = shortestPause
  let timer: ReturnType<typeof setTimeout> | undefined

  const ask = async () => {
    if (status.state.visibility === 'foreground')
      for (const id of waiting) {
        const post = await fetchPost(api, id).catch(throwUnlessApiError)
        if (post) events.send('CraftsTold', { posts: [post] })
        if (post === null) events.send('CraftHidden', { id })
      }
    pause = Math.min(pause * 1.2, longestPause)
    plan()
  }
  const plan = () => {
    clearTimeout(timer)
    if (waiting.size) timer = setTimeout(() => void ask(), pause)
  }

  events.on('CraftsTold', ({ posts }) => {
    for (const { id, author, reviewStatus } of posts) {
      if (reviewStatus !== 'PENDING' || !author?.isCurrentUser) waiting.delete(id)
      else if (!waiting.has(id)) {
        waiting.add(id)
        pause = shortestPause
        plan()
      }
    }
  })
  events.on('CraftHidden', ({ id }) => waiting.delete(id))
  events.on('UserChanged', () => waiting.clear())
}
