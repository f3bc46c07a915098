import type { Brick } from '../../../core/models/brick'
import { sortGroups } from '../../catalogue'

type Group = readonly [name: string, bricks: readonly Brick[]]

const lastGroups = ['Unrecognized', 'Unknown', 'Removed']

/**
 * Sorts bricks into the groups of the catalogue, followed by unrecognised, unknown and removed ones. Within a
 * group, equal parts are next to each other.
 */
export function groupBricks(bricks: readonly Brick[]): readonly Group[] {
  // Collects the bricks by part number. Sorting these numbers is faster than sorting all bricks.
  const groups = new Map<string, Map<string, Brick[]>>()
  for (const brick of bricks) {
    const name = brick.isAvailable ? brick.partGroup || brick.partNum : 'Removed'
    let group = groups.get(name)
    if (!group) groups.set(name, (group = new Map()))
    const sameBricks = group.get(brick.partNum)
    if (sameBricks) sameBricks.push(brick)
    else group.set(brick.partNum, [brick])
  }
  const catalogueGroups = [...groups.keys()].filter((name) => !lastGroups.includes(name))
  return [...sortGroups(catalogueGroups), ...lastGroups].flatMap((name): Group[] => {
    const group = groups.get(name)
    return group ? [[name, [...group.keys()].sort().flatMap((number) => group.get(number)!)]] : []
  })
}
