import { LoadingHolder } from '../../../core/loading-holder'
import type { LoadStatus } from '../../../core/models/load-status'
import type { PuzzleItem } from '../../../core/models/puzzle'
import type { PickServices } from '../../../core/services'
import { didSolveFirstPuzzlePreference } from '../../../core/settings/first-puzzle'
import { fetchPuzzlesFeed, type PuzzlesFeed } from '../api'
import { observeParts, type UserPartsDataState } from '../../parts-source'
import { PuzzleLessons } from '../lessons/puzzle-lessons'

interface PuzzlesFeedState {
  readonly status: LoadStatus
  /** The latest feed; null until one has loaded for the current quick-play scan. */
  readonly feed: PuzzlesFeed | null
  /**
   * Increases when a deck replaces a solved one. The next deck may begin with the same card, if the user has
   * also solved a puzzle of an older scan.
   */
  readonly deckNumber: number
  /** Until the user has solved a puzzle, only the first card of the deck can be opened. */
  readonly didSolveFirstPuzzle: boolean
}

type PuzzlesFeedServices = PickServices<'api' | 'events' | 'preferences' | 'analytics' | 'userParts'>

const emptyFeed: PuzzlesFeed = {
  totalCount: 0,
  isOnboardingCompleted: false,
  deck: [],
  nextBacks: [],
  remainingCount: 0,
}

/**
 * The puzzles that can be built from the user's quick-play scan, one deck at a time. Sets and pockets don't
 * count.
 */
export class PuzzlesFeedBloc extends LoadingHolder<PuzzlesFeedState> {
  readonly lessons: PuzzleLessons
  readonly #latestLoad = this.createLatestGuard()
  readonly #load = this.createLoader({
    latestGuard: this.#latestLoad,
    request: async () => {
      const { api, analytics, userParts } = this.services
      const { single, isDemo } = userParts.state.data
      this.#recentChanges = []
      if (isDemo || !single.brickCount) return emptyFeed
      return fetchPuzzlesFeed(api).catch((error: unknown) => {
        analytics.logAnalyticsEvent('puzzle_feed_error', { error: String(error) })
        throw error
      })
    },
    onSuccess: (feed) => this.#showFeed(feed),
    onStatus: (status) => this.emit({ status }),
  })
  /**
   * Puzzles whose progress has changed since the latest request for the feed. The response may still contain
   * the old progress.
   */
  #recentChanges: PuzzleItem[] = []

  constructor(private readonly services: PuzzlesFeedServices) {
    const didSolveFirstPuzzle = services.preferences.get(didSolveFirstPuzzlePreference)
    super(services.events, { status: 'initial', feed: null, deckNumber: 0, didSolveFirstPuzzle })
    this.lessons = new PuzzleLessons(services)
    const { events, userParts } = services
    this.onClose(
      observeParts(
        services,
        {
          reset: () => this.#clear('initial'),
          restart: () => {
            this.#clear('loading')
            void this.#load()
          },
          refresh: () => void this.#load(),
        },
        () => 'single',
      ),
    )
    const showPartsStatus = () => this.#showPartsStatus(userParts.state)
    showPartsStatus()
    this.onClose(userParts.subscribe(showPartsStatus))
    for (const eventName of ['PuzzleProgressChanged', 'SolvedPuzzleLoaded'] as const)
      this.onClose(events.on(eventName, ({ puzzle }) => this.#puzzleChanged(puzzle)))
    this.onClose(events.on('LanguageChanged', () => userParts.state.isLoaded && void this.#load()))
  }

  tabShown(): void {
    const { feed } = this.state
    this.services.analytics.logAnalyticsEvent('puzzles_feed_shown', {
      batch_number: feed?.deck.length ?? 0,
      puzzles_count: feed?.totalCount ?? 0,
    })
  }

  retry(): void {
    const { userParts } = this.services
    void (userParts.state.isLoaded ? this.#load() : userParts.load())
  }

  /** Called when all cards of the deck are solved and have moved to the albums. */
  nextDeckRequested(): void {
    if (this.state.feed) void this.#load()
  }

  /**
   * Loads the progress that the user has made on another phone. Failures aren't shown, because the user
   * didn't request it.
   */
  checkOtherDevices(): void {
    if (this.state.status === 'success') void this.#load({ isUserInitiated: false })
  }

  /**
   * Called when the quick-play scan or the user has changed. Removes the old deck and ignores pending
   * responses.
   */
  #clear(status: LoadStatus): void {
    this.#latestLoad.invalidate()
    this.emit({ status, feed: null })
  }

  /**
   * The feed can only be requested after the user's bricks have loaded. Until then, shows whether they are
   * loading or have failed to load.
   */
  #showPartsStatus({ isLoaded, status }: UserPartsDataState): void {
    if (!isLoaded && status !== 'initial') this.emit({ status })
  }

  #showFeed(feed: PuzzlesFeed): void {
    // A background load must not replace a solved deck: the page itself requests the next deck after the last
    // card has flipped.
    if (this.state.status === 'success' && isSolved(this.state.feed)) return
    const { preferences } = this.services
    if (feed.isOnboardingCompleted) preferences.set(didSolveFirstPuzzlePreference, true)
    const didSolveFirstPuzzle = preferences.get(didSolveFirstPuzzlePreference)
    if (!didSolveFirstPuzzle && feed.deck[0]) void this.lessons.savePictures(feed.deck)
    const deck = this.#recentChanges.reduce(withProgress, feed.deck)
    const deckNumber = this.state.deckNumber + (isSolved(this.state.feed) ? 1 : 0)
    this.emit({ status: 'success', feed: { ...feed, deck }, deckNumber, didSolveFirstPuzzle })
  }

  #puzzleChanged(puzzle: PuzzleItem): void {
    const { feed } = this.state
    this.#recentChanges.push(puzzle)
    if (feed) this.emit({ feed: { ...feed, deck: withProgress(feed.deck, puzzle) } })
    if (puzzle.progress !== 'solved' || this.state.didSolveFirstPuzzle) return
    this.services.preferences.set(didSolveFirstPuzzlePreference, true)
    this.emit({ didSolveFirstPuzzle: true })
  }
}

function isSolved(feed: PuzzlesFeed | null): boolean {
  return !!feed?.deck.length && feed.deck.every(({ progress }) => progress === 'solved')
}

/**
 * Copies only the progress into the deck. The changed puzzle has no picture for the back of its card
 * (`back`), because the server sends these only with the deck.
 */
function withProgress(deck: readonly PuzzleItem[], { id, progress }: PuzzleItem): readonly PuzzleItem[] {
  return deck.map((card) => (card.id === id ? { ...card, progress } : card))
}
