import type { Use } from '../../core/services'
import { onChange, StateHolder } from '../../core/state-holder'
import { hasParts, isWayToBuild, type UserPartsDataBloc, type WayToBuild } from '../parts-source'

interface WorkshopState {
  /** Whose page is shown. */
  readonly way: WayToBuild
}

/** The ways to build that the home tab offers, and what statistics learn of them. */
export class WorkshopBloc extends StateHolder<WorkshopState> {
  readonly #services: Use<'analytics' | 'userParts'>
  /** The user has come to the tab, and it is still unknown what they see there. */
  #isShownNewly = false

  constructor(services: Use<'analytics' | 'userParts'>) {
    const { userParts } = services
    super({ way: shownWay(userParts) })
    this.#services = services
    this.onClose(
      onChange(
        userParts,
        () => shownWay(userParts),
        (way) => {
          this.emit({ way })
          this.tabShown()
        },
      ),
    )
    this.onClose(userParts.subscribe(() => this.#reportShown()))
  }

  tabShown(): void {
    this.#isShownNewly = true
    this.#reportShown()
  }

  scanTapped(): void {
    this.#log('quick_play_scan_tapped', { state: this.#quickPlay.state })
  }

  demoTapped(): void {
    this.#log('try_demo_tapped', { source: 'empty_quick_play_workshop' })
  }

  /** The ideas that follow are for the quick scan. */
  ideasTapped(): void {
    this.#log('explore_ideas_tapped', { source: 'tips_quick_play_workshop' })
    this.#services.userParts.partsSourceSelected('single')
  }

  #reportShown(): void {
    if (!this.#isShownNewly || !this.#services.userParts.state.isKnown) return
    this.#isShownNewly = false
    this.#log('quick_play_workshop_shown', this.#quickPlay)
  }

  get #quickPlay() {
    const { data } = this.#services.userParts.state
    return { state: hasParts(data, 'single') ? 'with_scan' : 'empty', parts_count: data.single.brickCount }
  }

  #log(name: string, properties: Readonly<Record<string, string | number>>): void {
    this.#services.analytics.logAnalyticsEvent(name, properties)
  }
}

function shownWay({ state }: UserPartsDataBloc): WayToBuild {
  return isWayToBuild(state.workshopMode) ? state.workshopMode : 'single'
}
