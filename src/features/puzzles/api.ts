import { type Api, ApiError, photoPlaceholder, type RequestOptions } from '../../core/api/api'
import {
  type PuzzleBack,
  type PuzzleCollection,
  type PuzzleItem,
  type PuzzleProgressState,
  solutionStates,
  toPuzzleCollection,
  toPuzzleItem,
} from '../../core/models/puzzle'
import {
  GetPuzzle,
  GetPuzzleCollection,
  GetPuzzleOnboarding,
  GetPuzzlesFeed,
  SavePuzzleSolution,
} from './operations.generated'
import { type PuzzleDetails, toPuzzleDetails } from './play/puzzle-details'

declare module '../../core/events' {
  interface AppEvents {
    /** Sent after the server has saved the user's progress in a puzzle. */
    PuzzleProgressChanged: { readonly puzzle: PuzzleItem }
    /** Sent when a loaded puzzle turns out to be solved, perhaps long ago or on another phone. */
    SolvedPuzzleLoaded: { readonly puzzle: PuzzleItem }
  }
}

/** Width of pictures that fill the screen: the figurine and the photo of the user's build. */
const fullScreenWidthPx = 1080
const puzzleCardWidthPx = 480

/** The puzzles that can be built from the quick-play scan, one deck at a time. */
export interface PuzzlesFeed {
  readonly totalCount: number
  readonly isOnboardingCompleted: boolean
  readonly deck: readonly PuzzleItem[]
  /** Pictures on the backs of the next deck's cards. */
  readonly nextBacks: readonly string[]
  /** Number of unsolved puzzles after this deck. */
  readonly remainingCount: number
}

export async function fetchPuzzlesFeed(api: Api): Promise<PuzzlesFeed> {
  const variables = { dataSource: 'CURRENT', width: puzzleCardWidthPx } as const
  const { rbr_stavlin_puzzles_feed: feed } = await api.request(GetPuzzlesFeed, variables)
  const deck = (feed?.puzzles ?? []).flatMap((card) =>
    card?.puzzle ? toPuzzleItem(card.puzzle, toBack(card.puzzle_back)) : [],
  )
  const unsolvedCount = deck.filter(({ progress }) => progress !== 'solved').length
  return {
    totalCount: feed?.total_count ?? 0,
    isOnboardingCompleted: feed?.is_onboarding_completed ?? false,
    deck,
    nextBacks: (feed?.next_page_puzzles ?? []).flatMap((card) => card?.puzzle_back?.active_img ?? []),
    remainingCount: Math.max(0, (feed?.unsolved_count ?? 0) - unsolvedCount),
  }
}

function toBack(
  back: { active_img?: string | null; inactive_img?: string | null } | null | undefined,
): PuzzleBack {
  return { activeImageUrl: back?.active_img ?? '', inactiveImageUrl: back?.inactive_img ?? '' }
}

export async function fetchPuzzle(api: Api, id: string): Promise<PuzzleDetails> {
  const { rbr_puzzle: puzzle } = await api.request(GetPuzzle, { id, width: fullScreenWidthPx })
  if (!puzzle) throw new ApiError('This puzzle no longer exists', 'refused', 'NOT_FOUND')
  return toPuzzleDetails(puzzle)
}

/** Returns the album that the puzzle belongs to. */
export async function fetchPuzzleCollection(api: Api, puzzleId: string): Promise<PuzzleCollection> {
  const variables = { id: puzzleId, width: puzzleCardWidthPx }
  const { rbr_puzzle_collection: album } = await api.request(GetPuzzleCollection, variables)
  return album ? toPuzzleCollection(album) : { name: '', puzzles: [] }
}

/**
 * Returns the pictures for the lessons, which show this puzzle's bricks. Missing pictures are empty strings.
 */
export async function fetchLessonPictures(api: Api, puzzleId: string): Promise<readonly string[]> {
  const { puzzle } = await api.request(GetPuzzleOnboarding, { id: puzzleId })
  const assets = puzzle?.onboarding_assets ?? []
  return [2, 3, 4, 5, 6].map(
    (step) => assets.find((asset) => asset?.step_number === step)?.step_img_url ?? '',
  )
}

interface SolutionChanges {
  readonly progress?: PuzzleProgressState
  readonly clientHints?: string
}

/** Saves the given changes and photo. If neither is given, the server deletes the existing photo. */
export async function savePuzzleSolution(
  api: Api,
  puzzleId: string,
  { progress, clientHints }: SolutionChanges = {},
  options: Pick<RequestOptions, 'photo' | 'onUploadProgress' | 'retryUnlessChanged'> = {},
): Promise<PuzzleItem> {
  const changes = {
    puzzleId,
    ...(options.photo && { image: photoPlaceholder }),
    ...(progress && { progress: solutionStates[progress] }),
    ...(clientHints && { clientHints }),
    width: fullScreenWidthPx,
  }
  const { update_puzzle_solution: result } = await api.request(SavePuzzleSolution, changes, options)
  if (!result?.puzzle) throw new ApiError('The server returned no puzzle', 'refused')
  return toPuzzleItem(result.puzzle)
}
