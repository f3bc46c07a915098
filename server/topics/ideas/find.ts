import { world, type Idea } from '../../bricks/world'
import type { Context } from '../../context'
import { notFound } from '../../graphql/errors'
import { findDesign, type Viewer } from '../designs/design'

/** Returns a built-in idea or one that a user has submitted; undefined if there is none with this id. */
export function tryFindIdea(viewer: Viewer, id: string): Idea | undefined {
  return world().ideas.get(id) ?? findDesign(viewer, id)
}

export function findIdea(context: Context, id: string): Idea {
  const idea = tryFindIdea(context, id)
  if (!idea) throw notFound('This idea')
  return idea
}

/** Like `findIdea`, but also accepts the id of a puzzle and then returns the idea that solves it. */
export function findIdeaOrPuzzle(context: Context, id: string): Idea {
  const puzzle = world()
    .albums.flatMap(({ puzzles }) => puzzles)
    .find((puzzle) => puzzle.id === id)
  return findIdea(context, puzzle?.ideaId ?? id)
}
