import { world, type Album, type Idea, type Puzzle } from '../../bricks/world'
import type { Context } from '../../context'
import { notFound } from '../../graphql/errors'
import type { SnBDataSource } from '../../schema.generated'
import { matchIdea } from '../ideas/match'
import { catalogueColour } from '../parts/pictures'
import { lastScanAt, stockOf, type Stock } from '../parts/stock'
import { publicSolutions, solutionsOf, type Solution } from './solution'

/** A puzzle with a user's solution. */
export interface PuzzleWithSolution {
  readonly puzzle: Puzzle
  readonly solution: Solution | undefined
}

/** Number of cards that the user plays at the same time. */
const deckSize = 4
const notStarted = 'not_started'

export function findPuzzle(id: string): { puzzle: Puzzle; album: Album } {
  for (const album of world().albums) {
    const puzzle = album.puzzles.find((puzzle) => puzzle.id === id)
    if (puzzle) return { puzzle, album }
  }
  throw notFound('This puzzle')
}

export function ideaOfPuzzle(puzzle: Puzzle): Idea {
  return world().ideas.get(puzzle.ideaId)!
}

/** Shows the parts in a neutral colour: any colour will do, and the right ones would reveal the solution. */
export function hideColours(idea: Idea): Idea {
  const pages = idea.pages.map((page) => ({
    ...page,
    parts: page.parts.map((part) => ({ ...part, colour: catalogueColour })),
  }))
  return { ...idea, pages }
}

export function withSolutions(
  context: Context,
  puzzles: readonly Puzzle[],
  user = context.userId,
): PuzzleWithSolution[] {
  const solutions =
    user === context.userId ? solutionsOf(context.db, user) : publicSolutions(context.db, user)
  return puzzles.map((puzzle) => ({ puzzle, solution: solutions.get(puzzle.id) }))
}

/**
 * Returns the current deck of cards and the next one, with the puzzles that can be built from `source`.
 * Started puzzles come first. Cards that were solved since the last scan stay until their whole deck is
 * solved, even if the user has removed one of their bricks.
 */
export async function dealCards(context: Context, source: SnBDataSource) {
  const stock = await stockOf(context, source)
  const scannedAt = lastScanAt(context, source)
  const isSolvedWithThisPile = (card: PuzzleWithSolution) =>
    isSolved(card) && (card.solution!.solved_at ?? '') > scannedAt
  const isStarted = (card: PuzzleWithSolution) =>
    !isSolved(card) && (card.solution?.progress ?? notStarted) !== notStarted
  const cards = withSolutions(
    context,
    world().albums.flatMap(({ puzzles }) => puzzles),
  ).filter((card) => canBuild(card.puzzle, stock) || isSolvedWithThisPile(card))
  const unsolved = cards.filter((card) => !isSolved(card))
  const solvedWithThisPile = cards
    .filter(isSolvedWithThisPile)
    .sort((a, b) => (a.solution!.solved_at! < b.solution!.solved_at! ? -1 : 1))
  const dealt = [
    ...solvedWithThisPile,
    ...unsolved.filter(isStarted),
    ...unsolved.filter((card) => !isStarted(card)),
  ]
  const deckStart = solvedWithThisPile.length - (solvedWithThisPile.length % deckSize)
  const deckFrom = (start: number) =>
    dealt.slice(start, start + deckSize).sort((a, b) => a.puzzle.number - b.puzzle.number)
  return {
    total_count: cards.length,
    unsolved_count: unsolved.length,
    is_onboarding_completed: [...solutionsOf(context.db, context.userId).values()].some(
      ({ progress }) => progress === 'solved',
    ),
    deck: unsolved.length ? deckFrom(deckStart) : [],
    nextDeck: deckFrom(deckStart + deckSize),
  }
}

/**
 * Whether the user has all parts of the puzzle. They can't choose a substitute for a missing part, because
 * they don't know yet what they are building.
 */
export function canBuild(puzzle: Puzzle, stock: Stock): boolean {
  const idea = ideaOfPuzzle(puzzle)
  return matchIdea(idea, stock, null).count === idea.partCount
}

export function isSolved({ solution }: PuzzleWithSolution): boolean {
  return solution?.progress === 'solved'
}
