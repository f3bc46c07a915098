import { world, type Idea } from '../../bricks/world'
import type { Context } from '../../context'
import { notFound } from '../../graphql/errors'
import { findDesign, type Viewer } from '../designs/design'

/** An idea of the brick world or one that a user submitted. undefined: it is gone, or never was. */
export function tryFindIdea(viewer: Viewer, id: string): Idea | undefined {
  return world().ideas.get(id) ?? findDesign(viewer, id)
}

export function findIdea(context: Context, id: string): Idea {
  const idea = tryFindIdea(context, id)
  if (!idea) throw notFound('This idea')
  return idea
}

/** Puzzles are built like ideas, but known by an id of their own. */
export function findIdeaOrPuzzle(context: Context, id: string): Idea {
  const puzzle = world()
    .decks.flatMap((deck) => deck.puzzles)
    .find((puzzle) => puzzle.id === id)
  return findIdea(context, puzzle?.ideaId ?? id)
}
