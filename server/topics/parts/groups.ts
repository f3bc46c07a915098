import { partGroups, type Part } from '../../bricks/world'
import type { PartAmount } from './part'

export interface GroupPicture {
  readonly name: string
  readonly picture: string
}

export function categoryId(category: string): string {
  return category.toLowerCase().replaceAll(' ', '-')
}

/** Groups parts by category, in the order in which the categories appear. */
export function groupByCategory(amounts: readonly PartAmount[]) {
  const categories = new Map<string, PartAmount[]>()
  for (const { part } of amounts) categories.set(part.category, [])
  for (const amount of amounts) categories.get(amount.part.category)!.push(amount)
  return [...categories.values()].flatMap((parts) => {
    const first = parts[0]?.part
    return first ? [{ id: categoryId(first.category), name: first.category, group: first.group, parts }] : []
  })
}

/**
 * Returns the groups that contain any of these parts. The picture of a group shows the first of its parts.
 */
export function groupsOf(amounts: readonly PartAmount[]): GroupPicture[] {
  const parts = new Map<string, Part>()
  for (const { part } of amounts) if (!parts.has(part.group)) parts.set(part.group, part)
  return partGroups.flatMap((name) => {
    const picture = parts.get(name)?.picture
    return picture ? [{ name, picture }] : []
  })
}
