import type { CatalogPart } from './catalog-part'
import type { Brick } from './brick'

export interface PartsAvailability {
  readonly found: readonly CatalogPart[]
  readonly missing: readonly CatalogPart[]
}

/**
 * Splits the needed parts into those that the user has and those that are missing. If the user has only some
 * bricks of a part, it is in both lists. If `needed` lists a part twice, the same bricks count for both
 * entries.
 */
export function splitByAvailability(
  needed: readonly CatalogPart[],
  bricks: readonly Pick<Brick, 'partNum'>[],
): PartsAvailability {
  const counts = new Map<string, number>()
  for (const { partNum } of bricks) counts.set(partNum, (counts.get(partNum) ?? 0) + 1)
  const found: CatalogPart[] = []
  const missing: CatalogPart[] = []
  for (const part of needed) {
    const count = Math.min(part.quantity, counts.get(part.partNumber) ?? 0)
    if (count > 0) found.push({ ...part, quantity: count })
    if (count < part.quantity) missing.push({ ...part, quantity: part.quantity - count })
  }
  return { found, missing }
}

/** A brick that the user has taken out of a pocket for an idea. `partNum`: number of the part in the idea. */
export type PickedBrick = Pick<Brick, 'partId' | 'partNum'>

/**
 * Returns the bricks that can be used for an idea: those picked for it, and the available ones. `userBricks`
 * doesn't contain for which idea a brick was picked, and lacks some of the picked bricks.
 */
export function usableBricks(
  pickedBricks: readonly PickedBrick[],
  userBricks: readonly Brick[],
): readonly PickedBrick[] {
  const pickedIds = new Set(pickedBricks.map(({ partId }) => partId))
  const availableBricks = userBricks.filter(
    ({ partId, isAvailable }) => isAvailable && !pickedIds.has(partId),
  )
  return [...pickedBricks, ...availableBricks]
}

/** Groups parts by `categoryGroup`, in the order in which the groups first occur. */
export function groupByCategoryGroup(
  parts: readonly CatalogPart[],
): ReadonlyMap<string, readonly CatalogPart[]> {
  const groups = new Map<string, CatalogPart[]>()
  for (const part of parts) {
    const group = groups.get(part.categoryGroup)
    if (group) group.push(part)
    else groups.set(part.categoryGroup, [part])
  }
  return groups
}
