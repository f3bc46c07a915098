import type { CatalogPart } from './catalog-part'
import type { PilePart } from './pile-part'

export interface PartsAvailability {
  readonly found: readonly CatalogPart[]
  readonly missing: readonly CatalogPart[]
}

/**
 * Parts the needed parts into what the user has and what not. Of a part that is there in part, both lists tell their
 * share. Two lines of the same part each see all the pieces.
 */
export function splitByAvailability(
  needed: readonly CatalogPart[],
  pieces: readonly Pick<PilePart, 'partNum'>[],
): PartsAvailability {
  const counts = new Map<string, number>()
  for (const { partNum } of pieces) counts.set(partNum, (counts.get(partNum) ?? 0) + 1)
  const found: CatalogPart[] = []
  const missing: CatalogPart[] = []
  for (const part of needed) {
    const count = Math.min(part.quantity, counts.get(part.partNumber) ?? 0)
    if (count > 0) found.push({ ...part, quantity: count })
    if (count < part.quantity) missing.push({ ...part, quantity: part.quantity - count })
  }
  return { found, missing }
}

/** By the group of their category, in the order in which the groups first come. */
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
