import { world, type Deck, type Idea, type Puzzle } from '../../bricks/world'
import type { Context } from '../../context'
import { notFound } from '../../graphql/errors'
import type { SnBDataSource } from '../../schema.generated'
import { match } from '../ideas/match'
import { catalogueColour } from '../parts/pictures'
import { stockOf } from '../parts/stock'
import { solutionsOf, type Solution } from './solution'

/** A puzzle with what one user made of it. */
export interface PlayedPuzzle {
  readonly puzzle: Puzzle
  readonly solution: Solution | undefined
}

/** The share of its parts that a user must have to be given a puzzle. */
const threshold = 0.75

export function findPuzzle(id: string): { puzzle: Puzzle; deck: Deck } {
  for (const deck of world().decks) {
    const puzzle = deck.puzzles.find((puzzle) => puzzle.id === id)
    if (puzzle) return { puzzle, deck }
  }
  throw notFound('This puzzle')
}

export function ideaOf(puzzle: Puzzle): Idea {
  return world().ideas.get(puzzle.ideaId)!
}

/** Any colour will do, and the right ones would give the answer away. */
export function withoutColours(idea: Idea): Idea {
  const pages = idea.pages.map((page) => ({
    ...page,
    parts: page.parts.map((part) => ({ ...part, colour: catalogueColour })),
  }))
  return { ...idea, pages }
}

export function play(context: Context, puzzles: readonly Puzzle[], user = context.userId): PlayedPuzzle[] {
  const solutions = solutionsOf(context.db, user)
  return puzzles.map((puzzle) => ({ puzzle, solution: solutions.get(puzzle.id) }))
}

/**
 * The cards that can be built from the user's parts. One that was begun stays on the table, but counts for nothing that
 * was just scanned.
 */
export function readTable(context: Context, source: SnBDataSource) {
  const stock = stockOf(context, source)
  const decks = world()
    .decks.map(({ puzzles }) =>
      play(context, puzzles).filter(({ puzzle, solution }) => {
        const idea = ideaOf(puzzle)
        const stays = isBegun(solution) && source !== 'DRAFT'
        return stays || match(idea, stock, source).count >= threshold * idea.partCount
      }),
    )
    .filter((cards) => cards.length)
  const open = decks.filter((cards) => !cards.every(isSolved))
  const cards = decks.flat()
  return {
    total_count: cards.length,
    unsolved_count: cards.filter((card) => !isSolved(card)).length,
    is_onboarding_completed: [...solutionsOf(context.db, context.userId).values()].some(
      ({ progress }) => progress === 'solved',
    ),
    deck: open[0] ?? [],
    next: open[1] ?? [],
  }
}

export function isSolved({ solution }: PlayedPuzzle): boolean {
  return solution?.progress === 'solved'
}

function isBegun(solution: Solution | undefined): boolean {
  return !!solution && solution.progress !== 'not_started'
}
