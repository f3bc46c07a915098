import { LoadingHolder } from '../../core/loading-holder'
import type { ScanMode } from '../../core/models/scan-mode'
import type { PickServices } from '../../core/services'
import { fetchLeaderboard, ownEntryOf } from '../community'
import { hasParts, type UserPartsDataBloc } from '../parts-source'
import { CountFinishableIdeas } from './operations.generated'
import { tipFor } from './tips'

interface WorkshopState {
  /** Mode whose page is visible. */
  readonly mode: ScanMode
  /** Whether the pockets page introduces pockets, because the user doesn't know them yet. */
  readonly showsPromo: boolean
  /** Rank on the leaderboard; null until it has loaded, and if the user has none. */
  readonly rank: number | null
  /** Whether the quick-play scan contains all bricks of at least one idea; null until this is known. */
  readonly hasFullMatch: boolean | null
}

/** Analytics events for taps that open the user's sets, pockets or their bricks. */
type CollectionEventName =
  | 'sets_collection_tapped'
  | 'sets_parts_collection_tapped'
  | 'pockets_collection_tapped'
  | 'pocket_parts_collection_tapped'

/**
 * State of the home tab, which has one page each for the quick-play scan, the sets and the pockets. Also logs
 * its analytics events.
 */
export class WorkshopBloc extends LoadingHolder<WorkshopState> {
  readonly #countFullMatches = this.createLoader({
    request: () => this.services.api.request(CountFinishableIdeas, {}),
    onSuccess: ({ rbr_stavlin_snb: feed }) => this.emit({ hasFullMatch: !!feed?.totalCount }),
    // Called with `loading`, `error` or `gone`. After a failed request, the app must not promise that the
    // bricks are enough for a build.
    onStatus: (status) => status !== 'loading' && this.emit({ hasFullMatch: false }),
  })
  readonly #loadRank = this.createLoader({
    request: () => fetchLeaderboard(this.services, 1),
    onSuccess: (leaders) => this.emit({ rank: ownEntryOf(leaders)?.rank ?? null }),
    // Without a rank the page only lacks a tip, so no error is shown.
    onStatus: () => {},
  })
  /** Whether a visit still has to be logged. Opening the tab and changing the mode both start a visit. */
  #isVisitUnreported = false

  /** `isVisible`: whether the user sees the workshop now, and not another tab or the first run. */
  constructor(
    private readonly services: PickServices<'api' | 'analytics' | 'events' | 'userParts'>,
    private readonly isVisible: () => boolean,
  ) {
    const { events, userParts } = services
    super(events, { ...modeState(userParts), rank: null, hasFullMatch: null })
    this.onClose(
      events.on('PartsChanged', ({ pile }) => {
        if (pile) this.emit({ hasFullMatch: null })
        void this.#countFullMatches()
      }),
      events.on('UserChanged', () => {
        this.emit({ rank: null, hasFullMatch: null })
        void this.#countFullMatches()
      }),
      userParts.on('workshopMode', () => (this.#isVisitUnreported = true)),
      // A new pocket changes the rank, and the first one makes it visible.
      userParts.on('data', () => this.isVisible() && this.#loadRankIfShown()),
      userParts.subscribe(() => {
        this.emit(modeState(userParts))
        this.#reportShown()
      }),
    )
  }

  /** Called when the workshop becomes visible. */
  shown(): void {
    this.#isVisitUnreported = true
    this.#reportShown()
  }

  scanTapped(mode: 'single' | 'multiscan'): void {
    const name = mode === 'single' ? 'quick_play_scan_tapped' : 'pockets_scan_tapped'
    this.#log(name, { state: this.#analyticsStateOf(mode) })
  }

  addSetsTapped(): void {
    const { itemCount } = this.services.userParts.state.data.collection
    this.#log('add_sets_tapped', {
      state: itemCount > 0 ? 'with_sets' : 'empty',
      ...this.#counts('collection'),
    })
  }

  collectionTapped(name: CollectionEventName): void {
    const counts = this.#counts(name.startsWith('sets') ? 'collection' : 'multiscan')
    this.#log(name, counts)
  }

  demoTapped(): void {
    this.#log('try_demo_tapped', { source: 'empty_quick_play_workshop' })
  }

  /** Called when the user opens the introduction to pockets, which counts as seen from then on. */
  introTapped(source: 'pockets_promo' | 'pockets_workshop'): void {
    this.#log('how_pockets_works_tapped', { source })
    this.services.userParts.multiscanTutorialSeen()
  }

  /** Called when the user opens the ideas, which are then matched with the bricks of this mode. */
  ideasTapped(mode: ScanMode, source: 'tips' | 'page' = 'tips'): void {
    const page = { single: 'quick_play_workshop', collection: 'set_workshop', multiscan: 'pockets_workshop' }[
      mode
    ]
    this.#log('explore_ideas_tapped', {
      source: source === 'tips' ? `tips_${page}` : page,
    })
    this.services.userParts.partsSourceSelected(mode)
  }

  leaderboardTapped(): void {
    this.#log('leaderboard_promo_tapped', {
      parts_count: this.services.userParts.state.data.multiscan.brickCount,
      source: 'pockets_workshop',
      action: 'leaderboard',
    })
  }

  #reportShown(): void {
    if (!this.#isVisitUnreported || !this.services.userParts.state.isLoaded || !this.isVisible()) return
    this.#isVisitUnreported = false
    const { mode } = this.state
    this.#loadRankIfShown()
    void this.#countFullMatches()
    const names = {
      single: 'quick_play_workshop_shown',
      collection: 'set_workshop_shown',
      multiscan: 'pockets_workshop_shown',
    }
    const state = this.state.showsPromo ? 'pockets_promo' : this.#analyticsStateOf(mode)
    this.#log(names[mode], { state, ...this.#counts(mode) })
  }

  #loadRankIfShown(): void {
    const { data, workshopMode: mode } = this.services.userParts.state
    if (mode === 'multiscan' && tipFor(mode, data) === 'leaderboard') void this.#loadRank()
  }

  #analyticsStateOf(mode: ScanMode): string {
    const filled = { single: 'with_scan', collection: 'with_sets', multiscan: 'with_pockets' }
    return hasParts(this.services.userParts.state.data, mode) ? filled[mode] : 'empty'
  }

  #counts(mode: ScanMode): Record<string, number> {
    const { brickCount: parts_count, itemCount } = this.services.userParts.state.data[mode]
    if (mode === 'single') return { parts_count }
    return mode === 'collection'
      ? { parts_count, sets_count: itemCount }
      : { parts_count, pockets_count: itemCount }
  }

  #log(name: string, properties: Readonly<Record<string, string | number>>): void {
    this.services.analytics.logAnalyticsEvent(name, properties)
  }
}

function modeState({ state }: UserPartsDataBloc): Pick<WorkshopState, 'mode' | 'showsPromo'> {
  const { workshopMode: mode, multiscanTutorialShown } = state
  return { mode, showsPromo: mode === 'multiscan' && !multiscanTutorialShown }
}
