import { LoadedBloc } from '../../../core/loaded-bloc'
import { onFirstPageShown, onTabShown } from '../../../core/navigation/tab-shown'
import type { PickServices } from '../../../core/services'
import { fetchLeaderboard, LeaderboardPromoBloc, ownEntryOf } from '../../community'

/** The user's rank on the leaderboard (0 without one), and the card that promotes the leaderboard. */
export class RankBloc extends LoadedBloc<{ readonly rank: number }> {
  readonly promo: LeaderboardPromoBloc
  readonly userParts: PickServices<'userParts'>['userParts']
  readonly #services: PickServices<'analytics'>

  constructor(
    services: PickServices<
      'api' | 'events' | 'analytics' | 'preferences' | 'userParts' | 'navigator' | 'profile' | 'status'
    >,
  ) {
    super(services.events, async () => {
      const ownEntry = ownEntryOf(await fetchLeaderboard(services, 1))
      return { rank: ownEntry?.rank ?? 0 }
    })
    this.#services = services
    this.userParts = services.userParts
    this.promo = new LeaderboardPromoBloc(services)
    this.onClose(() => this.promo.close())
    // Reloads the rank, because other users may have overtaken this one.
    this.onClose(
      onFirstPageShown(services.navigator, 'profile', () => void this.revalidate()),
      services.status.onForeground(() => void this.revalidate()),
    )
    this.onClose(
      onTabShown(services.navigator, 'profile', () => {
        const properties = { parts_count: this.#partsCount }
        if (this.promo.state.isSeen)
          services.analytics.logAnalyticsEvent('leaderboard_ribbon_shown', properties)
        else if (!services.profile.state.isSignInAdvised)
          services.analytics.logAnalyticsEvent('leaderboard_promo_shown', {
            ...properties,
            source: 'profile',
          })
      }),
    )
  }

  ribbonTapped(): void {
    this.#services.analytics.logAnalyticsEvent('leaderboard_ribbon_tapped', { parts_count: this.#partsCount })
  }

  promoAnswered(action: 'leaderboard' | 'later'): void {
    this.promo.markSeen(action, this.#partsCount)
  }

  get #partsCount(): number {
    const { data, selectedSource } = this.userParts.state
    return selectedSource ? data[selectedSource].brickCount : 0
  }
}
