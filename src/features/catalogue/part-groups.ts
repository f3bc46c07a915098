import type { IconName } from '../../design-system'
import { brickName, type Text, type Translate } from '../../l10n'

/** The groups of the catalogue, as the server names them. */
export const partGroups = [
  { name: 'Bricks', icon: 'filter-brick-m' },
  { name: 'Plates', icon: 'filter-plate-m' },
  { name: 'Technic', icon: 'filter-technic-m' },
  { name: 'Transport', icon: 'filter-transport-m' },
  { name: 'Functional', icon: 'filter-functional-m' },
  { name: 'Building', icon: 'filter-building-m' },
  { name: 'Outdoor', icon: 'filter-outdor-m' },
  { name: 'Minifigs', icon: 'filter-minifig-m' },
] as const satisfies readonly { name: Text; icon: IconName }[]

/** Such as "Bricks, Slopes", or only "Bricks" for those that are just that. */
export function kindOf(
  part: { readonly partGroup: string; readonly partCategory: string },
  t: Translate,
): string {
  const { partGroup, partCategory } = part
  const kinds = partGroup === partCategory ? [partGroup] : [partGroup, partCategory]
  return kinds.map((name) => brickName(t, name)).join(', ')
}

/** The server's groups in a fixed order; such as it may add come last. */
export function inGroupOrder(groups: readonly string[]): readonly string[] {
  const place = (name: string) => {
    const index = partGroups.findIndex((group) => group.name === name)
    return index < 0 ? partGroups.length : index
  }
  return groups.toSorted((one, other) => place(one) - place(other))
}

export function groupTab(name: string, t: Translate) {
  const icon = partGroups.find((group) => group.name === name)?.icon ?? ('filter-all-m' as const)
  return { name, title: brickName(t, name), icon }
}
