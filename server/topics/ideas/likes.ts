import { world, type Idea } from '../../bricks/world'

const featuredCount = 12

let likesByIdea: Map<string, number> | undefined

/** How much people liked the photos of this idea that came with the brick world. */
export function countLikes(idea: Idea): number {
  return countAllLikes().get(idea.id) ?? 0
}

/** The best liked ideas serve as inspiration. */
export function isFeatured(idea: Idea): boolean {
  const rank = [...countAllLikes().keys()].indexOf(idea.id)
  return rank >= 0 && rank < featuredCount
}

/** The best liked first. */
function countAllLikes(): Map<string, number> {
  if (likesByIdea) return likesByIdea
  const sums = new Map<string, number>()
  for (const { ideaId, likedBy } of world().posts) sums.set(ideaId, (sums.get(ideaId) ?? 0) + likedBy.length)
  likesByIdea = new Map([...sums].sort(([, a], [, b]) => b - a))
  return likesByIdea
}
