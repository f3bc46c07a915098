import type { PickServices } from '../../../core/services'
import { StateHolder } from '../../../core/state-holder'
import { flagPreference } from '../../../core/storage/preferences'

const seenPreference = flagPreference('leaderboard_promo_seen')

/**
 * State of the card that promotes the leaderboard, shown until the user opens the leaderboard or dismisses
 * the card.
 */
export class LeaderboardPromoBloc extends StateHolder<{ readonly isSeen: boolean }> {
  constructor(private readonly services: PickServices<'preferences' | 'analytics'>) {
    super({ isSeen: services.preferences.get(seenPreference) })
  }

  /** `partsCount`: number of the user's bricks, for analytics. */
  markSeen(action: 'leaderboard' | 'later', partsCount: number): void {
    const { preferences, analytics } = this.services
    preferences.set(seenPreference, true)
    this.emit({ isSeen: true })
    analytics.logAnalyticsEvent('leaderboard_promo_tapped', {
      parts_count: partsCount,
      source: 'profile',
      action,
    })
  }
}
