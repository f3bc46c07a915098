import { LoadedBloc } from '../../../core/loaded-bloc'
import type { PickServices } from '../../../core/services'
import { fetchFollows } from './people-api'

interface FollowCounts {
  readonly followers: number
  readonly followings: number
}

export type FollowCountsServices = PickServices<'api' | 'events' | 'analytics' | 'auth' | 'follows'>

/**
 * Numbers of a user's followers and followings. They change immediately when the signed-in user taps a follow
 * button.
 */
export class FollowCountsBloc extends LoadedBloc<FollowCounts> {
  /** `userId`: defaults to the signed-in user. */
  constructor({ api, events, analytics, auth, follows }: FollowCountsServices, userId?: string) {
    const isOwn = () => !userId || userId === auth.state.userId
    super(events, async () => {
      const id = userId ?? auth.state.userId
      const [followers, followings] = await Promise.all([
        fetchFollows(api, 'followers', id, '', 0),
        fetchFollows(api, 'followings', id, '', 0),
      ])
      const counts = { followers: followers.totalCount, followings: followings.totalCount }
      if (isOwn())
        analytics.setAnalyticsUserProperties({
          followers_count: counts.followers,
          following_count: counts.followings,
        })
      return counts
    })
    this.onClose(
      follows.on('values', (values, previousValues) => {
        for (const [id, isFollowing] of Object.entries(values))
          // `isPending` is false for changes from other devices, which the loaded counts already include.
          if (isFollowing !== previousValues[id] && follows.isPending(id))
            this.#applyTap(id, isFollowing ? 1 : -1, isOwn(), userId)
      }),
    )
    // Loads the exact counts once the server has saved a follow or unfollow.
    this.onClose(
      events.on('FollowChanged', (changed) => (isOwn() || changed.userId === userId) && void this.load()),
    )
    this.onClose(events.on('UserHidden', () => void this.load()))
  }

  #applyTap(followedId: string, delta: number, isOwn: boolean, userId?: string): void {
    const { data } = this.state
    if (!data) return
    if (isOwn) this.updateData({ followings: Math.max(0, data.followings + delta) })
    else if (followedId === userId) this.updateData({ followers: Math.max(0, data.followers + delta) })
  }
}
