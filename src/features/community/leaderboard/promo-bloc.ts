import type { PickServices } from '../../../core/services'
import { StateHolder } from '../../../core/state-holder'
import { flagPreference } from '../../../core/storage/preferences'

const seenPreference = flagPreference('leaderboard_promo_seen')

/** The card that invites to the leaderboard, until the user has turned to it or away from it. */
export class LeaderboardPromoBloc extends StateHolder<{ readonly isSeen: boolean }> {
  constructor(private readonly services: PickServices<'preferences' | 'analytics'>) {
    super({ isSeen: services.preferences.get(seenPreference) })
  }

  /** `partsCount`: what the user has in pockets. */
  answered(action: 'leaderboard' | 'later', partsCount: number): void {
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
