import type { IconName } from '../../design-system'
import type { Text, Translate } from '../../l10n'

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

/** The finer categories within them. */
const partCategories = [
  'Slopes',
  'Curved Slopes',
  'Round',
  'Tiles',
  'Brackets',
  'Clips and Bars',
  'Arches',
  'Windows and Doors',
  'Panels and Fences',
  'Plants',
  'Figures',
  'Beams and Axles',
  'Wheels',
] as const satisfies readonly Text[]

const named: readonly Text[] = [...partGroups.map(({ name }) => name), ...partCategories]

/** Any other group or category is called as the server calls it. */
export function kindName(name: string, t: Translate): string {
  const known = named.find((text) => text === name)
  return known ? t(known) : name
}

/** Such as "Bricks, Slopes", or only "Bricks" for those that are just that. */
export function kindOf(
  part: { readonly partGroup: string; readonly partCategory: string },
  t: Translate,
): string {
  const { partGroup, partCategory } = part
  const kinds = partGroup === partCategory ? [partGroup] : [partGroup, partCategory]
  return kinds.map((name) => kindName(name, t)).join(', ')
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
  return { name, title: kindName(name, t), icon }
}
