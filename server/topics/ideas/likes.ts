import { world, type Idea } from '../../bricks/world'

const featuredIdeas = 12

let counted: Map<string, number> | undefined

/** How much people liked the photos of this idea that came with the brick world. */
export function countLikes(idea: Idea): number {
  return count().get(idea.id) ?? 0
}

/** The best liked ideas serve as inspiration. */
export function isFeatured(idea: Idea): boolean {
  const place = [...count().keys()].indexOf(idea.id)
  return place >= 0 && place < featuredIdeas
}

/** The best liked first. */
function count(): Map<string, number> {
  if (counted) return counted
  const sums = new Map<string, number>()
  for (const { ideaId, likedBy } of world().posts) sums.set(ideaId, (sums.get(ideaId) ?? 0) + likedBy.length)
  counted = new Map([...sums].sort(([, a], [, b]) => b - a))
  return counted
}
