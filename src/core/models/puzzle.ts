import type {
  GetPuzzleCollectionQuery,
  PomPuzzleFragment,
  PomPuzzleFullFragment,
  SolutionStateOption,
} from '../api/types.generated'
import { colorFromHex } from './color'
import { imageUrlOf } from './image'

export type PuzzleProgressState = 'notStarted' | 'pickingBricks' | 'solving' | 'solved'

/** Names that mutations expect. In responses, the server uses other ones. */
export const solutionStates: Record<PuzzleProgressState, SolutionStateOption> = {
  notStarted: 'NOT_STARTED',
  pickingBricks: 'PICKING_BRICKS',
  solving: 'SOLVING',
  solved: 'SOLVED',
}

const progressStates: Record<string, PuzzleProgressState> = {
  not_started: 'notStarted',
  picking_bricks: 'pickingBricks',
  solving: 'solving',
  solved: 'solved',
}

export interface PuzzleItem {
  readonly id: string
  readonly progress: PuzzleProgressState
  readonly number: number
  readonly name: string
  /** Picture of the model to build, which is the solution. */
  readonly imageUrl: string
  readonly rarity: { readonly name: string; readonly color: string } | null
  /** The user's photo of the solution; empty until the puzzle is solved. */
  readonly solutionImageUrl: string
  readonly isViewed: boolean
  /** Pictures on the back of the puzzle's card; empty unless the puzzle was loaded as part of a deck. */
  readonly back: PuzzleBack
}

export interface PuzzleBack {
  readonly activeImageUrl: string
  readonly inactiveImageUrl: string
}

/** All puzzles of one deck, which the user sees as an album. */
export interface PuzzleCollection {
  readonly name: string
  readonly puzzles: readonly PuzzleItem[]
}

const emptyBack: PuzzleBack = { activeImageUrl: '', inactiveImageUrl: '' }

export function toPuzzleItem(
  puzzle: PomPuzzleFragment | PomPuzzleFullFragment,
  back = emptyBack,
): PuzzleItem {
  return {
    id: puzzle.id,
    progress: progressStates[puzzle.solution?.progress ?? ''] ?? 'notStarted',
    number: puzzle.number,
    name: puzzle.buildable.name ?? '',
    imageUrl: imageUrlOf(puzzle.buildable.media),
    rarity: puzzle.rarity && { name: puzzle.rarity.name, color: colorFromHex(puzzle.rarity.color) },
    solutionImageUrl: imageUrlOf(puzzle.solution?.media),
    isViewed: puzzle.solution?.is_viewed ?? false,
    back,
  }
}

export function toPuzzleCollection(
  collection: NonNullable<GetPuzzleCollectionQuery['rbr_puzzle_collection']>,
): PuzzleCollection {
  return {
    name: collection.name,
    puzzles: (collection.puzzles ?? []).flatMap((puzzle) => (puzzle ? toPuzzleItem(puzzle) : [])),
  }
}
