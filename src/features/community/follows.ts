import type { AnalyticsSource } from '../../core/analytics/source'
import { OptimisticToggles, type ToggleOutcome, toggleMutation } from '../../core/optimistic-toggles'
import type { UserProfile } from '../../core/models/user-profile'
import type { PickServices } from '../../core/services'
import { ToggleFollowUser } from './operations.generated'

declare module '../../core/services' {
  interface AppServices {
    /** Which users the signed-in user follows, by user id. */
    readonly follows: Follows
  }
}

declare module '../../core/events' {
  interface AppEvents {
    /** Sent after a follow or unfollow, also if saving it has failed. */
    FollowChanged: { userId: string; hasFailed?: true }
  }
}

export class Follows extends OptimisticToggles {
  readonly #services: PickServices<'events' | 'sounds' | 'analytics'>

  constructor({ api, ...services }: PickServices<'api' | 'events' | 'sounds' | 'analytics'>) {
    const toggle = toggleMutation(
      api,
      ToggleFollowUser,
      (userId) => ({ userId }),
      ({ toggle_follow_user: result }) => result?.user?.is_following,
      (userId) => services.events.send('FollowChanged', { userId }),
    )
    super('is_following', toggle)
    this.#services = services
  }

  async toggleFollow(user: UserProfile, source: AnalyticsSource): Promise<ToggleOutcome> {
    const { events, sounds, analytics } = this.#services
    const isFollowing = this.isOn(user.id, user.isFollowing)
    if (isFollowing) sounds.playHapticFeedback('lightImpact')
    else sounds.playSoundEffect('follow', 'lightImpact')
    analytics.logAnalyticsEvent('follow_tapped', {
      source,
      state_before_tap: isFollowing ? 'following' : 'follow',
      follow_user_id: user.id,
      follow_user_name: user.username,
    })
    const outcome = await this.toggleValue(user.id, isFollowing)
    if (outcome === 'gone') events.send('UserHidden', { userId: user.id })
    // The visible numbers may or may not include the tap, and the server may have saved it after all.
    if (outcome === 'error') events.send('FollowChanged', { userId: user.id, hasFailed: true })
    return outcome
  }
}
