import { world, type Idea } from '../../bricks/world'
import type { Context } from '../../context'
import { notFound } from '../../graphql/errors'
import { findDesign } from '../designs/design'

/** An idea of the brick world or one that a user submitted. */
export function findIdea({ db }: Context, id: string): Idea {
  const idea = world().ideas.get(id) ?? findDesign(db, id)
  if (!idea) throw notFound('This idea')
  return idea
}

/** Puzzles are built like ideas, but known by an id of their own. */
export function ideaOrPuzzle(context: Context, id: string): Idea {
  const puzzle = world()
    .decks.flatMap((deck) => deck.puzzles)
    .find((puzzle) => puzzle.id === id)
  return findIdea(context, puzzle?.ideaId ?? id)
}
