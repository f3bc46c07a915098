import type { AnalyticsService } from '../../core/analytics/analytics'
import type { Tab } from '../../core/navigation/navigator'
import { onChange, StateHolder } from '../../core/state-holder'
import { hasParts, isWayToBuild, type UserPartsDataBloc, type WayToBuild } from '../parts-source'

interface WorkshopState {
  /** Whose page is shown. */
  readonly way: WayToBuild
}

export interface WorkshopServices {
  readonly analytics: Pick<AnalyticsService, 'logAnalyticsEvent'>
  readonly navigator: StateHolder<{ readonly tab: Tab }>
  readonly userParts: UserPartsDataBloc
}

/** The ways to build that the home tab offers, and what statistics learn of them. */
export class WorkshopBloc extends StateHolder<WorkshopState> {
  readonly userParts: UserPartsDataBloc
  readonly #analytics: WorkshopServices['analytics']

  constructor({ analytics, navigator, userParts }: WorkshopServices) {
    super({ way: shownWay(userParts) })
    this.userParts = userParts
    this.#analytics = analytics
    this.onClose(
      onChange(
        userParts,
        () => shownWay(userParts),
        (way) => {
          this.emit({ way })
          if (userParts.state.status === 'success') this.#reportShown()
        },
      ),
    )
    this.onClose(
      onChange(
        navigator,
        ({ tab }) => tab,
        (tab) => tab === 'workshop' && this.#reportShown(),
      ),
    )
  }

  scanTapped(): void {
    this.#analytics.logAnalyticsEvent('quick_play_scan_tapped', { state: this.#quickPlay.state })
  }

  demoTapped(): void {
    this.#analytics.logAnalyticsEvent('try_demo_tapped', { source: 'empty_quick_play_workshop' })
  }

  /** The ideas that follow are for the quick scan. */
  ideasTapped(): void {
    this.#analytics.logAnalyticsEvent('explore_ideas_tapped', { source: 'tips_quick_play_workshop' })
    this.userParts.partsSourceSelected('single')
  }

  #reportShown(): void {
    this.#analytics.logAnalyticsEvent('quick_play_workshop_shown', this.#quickPlay)
  }

  get #quickPlay() {
    const { data } = this.userParts.state
    return { state: hasParts(data, 'single') ? 'with_scan' : 'empty', parts_count: data.single.brickCount }
  }
}

function shownWay({ state }: UserPartsDataBloc): WayToBuild {
  return isWayToBuild(state.workshopMode) ? state.workshopMode : 'single'
}
