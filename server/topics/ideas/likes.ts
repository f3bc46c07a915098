import { world, type Idea } from '../../bricks/world'

const featuredCount = 12

let likesByIdea: Map<string, number> | undefined

/** Returns the number of likes for the built-in posts of an idea. */
export function countLikes(idea: Idea): number {
  return countAllLikes().get(idea.id) ?? 0
}

/** Whether the idea is one of the most liked. */
export function isFeatured(idea: Idea): boolean {
  const rank = [...countAllLikes().keys()].indexOf(idea.id)
  return rank >= 0 && rank < featuredCount
}

/** Returns the number of likes by idea id, the most liked idea first. */
function countAllLikes(): Map<string, number> {
  if (likesByIdea) return likesByIdea
  const sums = new Map<string, number>()
  for (const { ideaId, likedBy } of world().posts) sums.set(ideaId, (sums.get(ideaId) ?? 0) + likedBy.length)
  likesByIdea = new Map([...sums].sort(([, a], [, b]) => b - a))
  return likesByIdea
}
