import type { PilePart } from '../../../core/models/pile-part'
import { inGroupOrder } from '../../catalogue'

/** The groups of the catalogue first, then what has no name, then what was taken out. */
export function groupParts(
  parts: readonly PilePart[],
  removed: ReadonlySet<string>,
): readonly (readonly [name: string, parts: readonly PilePart[]])[] {
  const groups = new Map<string, PilePart[]>()
  const sorted = parts.toSorted((one, other) =>
    one.partNum < other.partNum ? -1 : Number(one.partNum > other.partNum),
  )
  for (const part of sorted) {
    const name = removed.has(part.partId) ? 'Removed' : part.partGroup || part.partNum
    const group = groups.get(name)
    if (group) group.push(part)
    else groups.set(name, [part])
  }
  const last = ['Unrecognized', 'Unknown', 'Removed']
  const first = inGroupOrder([...groups.keys()].filter((name) => !last.includes(name)))
  return [...first, ...last].flatMap((name) => {
    const group = groups.get(name)
    return group ? [[name, group] as const] : []
  })
}
