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
  /** The last one that came; null until it is known what the user has. */
  readonly feed: PuzzlesFeed | null
  /** Until then only the first card can be taken. */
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

/** The puzzles that the user's last pile holds the bricks for, dealt deck by deck. */
export class PuzzlesFeedBloc extends LoadingHolder<PuzzlesFeedState> {
  readonly lessons: PuzzleLessons
  readonly #newestLoad = this.createLatestGuard()
  readonly #load = this.createLoader({
    latest: this.#newestLoad,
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
  /** What the user has done while a deck was on its way, which may not know of it. */
  #recentChanges: PuzzleItem[] = []

  constructor(private readonly services: PuzzlesFeedServices) {
    const didSolveFirstPuzzle = services.preferences.get(didSolveFirstPuzzlePreference)
    super(services.events, { status: 'initial', feed: null, didSolveFirstPuzzle })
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
    this.onClose(events.on('LanguageChanged', () => this.state.feed && void this.#load()))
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

  /** The one on the table is solved, and put away. */
  nextDeckRequested(): void {
    if (this.state.feed) void this.#load()
  }

  /** Another phone of the user's may have gone on. Nobody has asked for it: should it fail, the next time will do. */
  checkOtherDevices(): void {
    if (this.state.status === 'success') void this.#load({ isUserInitiated: false })
  }

  /** Nothing of another pile, or of the user before, may stay or still come. */
  #clear(status: LoadStatus): void {
    this.#newestLoad.invalidate()
    this.emit({ status, feed: null })
  }

  /** Until it is known what the user has there is no feed to ask for. */
  #showPartsStatus({ isLoaded, status }: UserPartsDataState): void {
    if (!isLoaded && status !== 'initial') this.emit({ status })
  }

  #showFeed(feed: PuzzlesFeed): void {
    // A background load must not replace a solved deck: the page requests the next one after the last card has turned.
    if (this.state.status === 'success' && isSolved(this.state.feed)) return
    const { preferences } = this.services
    if (feed.isOnboardingCompleted) preferences.set(didSolveFirstPuzzlePreference, true)
    const didSolveFirstPuzzle = preferences.get(didSolveFirstPuzzlePreference)
    if (!didSolveFirstPuzzle && feed.deck[0]) void this.lessons.savePictures(feed.deck)
    const deck = this.#recentChanges.reduce(withProgress, feed.deck)
    this.emit({ status: 'success', feed: { ...feed, deck }, didSolveFirstPuzzle })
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

/** The card keeps its back, which only the deck knows. */
function withProgress(deck: readonly PuzzleItem[], { id, progress }: PuzzleItem): readonly PuzzleItem[] {
  return deck.map((card) => (card.id === id ? { ...card, progress } : card))
}
