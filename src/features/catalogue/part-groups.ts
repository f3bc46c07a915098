import { isUnknown, type PartShape } from '../../core/models/part-shape'
import type { IconName } from '../../design-system'
import { catalogueName, partGroups, type Text, type Translate } from '../../l10n'

const icons: Readonly<Record<(typeof partGroups)[number], IconName>> = {
  Bricks: 'filter-brick-m',
  Plates: 'filter-plate-m',
  Technic: 'filter-technic-m',
  Transport: 'filter-transport-m',
  Functional: 'filter-functional-m',
  Building: 'filter-building-m',
  Outdoor: 'filter-outdor-m',
  Minifigs: 'filter-minifig-m',
}

/** Such as "Bricks, Slopes", or only "Bricks" for those that are just that. */
export function categoryLabel(
  part: { readonly partGroup: string; readonly partCategory: string },
  t: Translate,
): string {
  const { partGroup, partCategory } = part
  const group = catalogueName(t, partGroup)
  return partGroup === partCategory
    ? group
    : t('kindInGroup', { group, kind: catalogueName(t, partCategory) })
}

/** One of a kind that is just that. */
const singularNames: Readonly<Record<string, Text | undefined>> = { Bricks: 'Brick %d', Plates: 'Plate %d' }

/** Such as "Brick 2×4" or "Bricks, Slopes 2×1". */
export function categoryLabelWithSize(
  part: { readonly partGroup: string; readonly partCategory: string; readonly partSize: string },
  t: Translate,
): string {
  const { partGroup, partCategory, partSize } = part
  const singularName = partGroup === partCategory && partSize && singularNames[partCategory]
  return singularName ? t(singularName).replace('%d', partSize) : `${categoryLabel(part, t)} ${partSize}`
}

/** What nobody could name says so. */
export function partTitle(part: PartShape, t: Translate): string {
  return isUnknown(part) ? catalogueName(t, part.partNum) : categoryLabelWithSize(part, t)
}

/** The server's groups in a fixed order; such as it may add come last. */
export function sortGroups(groups: readonly string[]): readonly string[] {
  const positionOf = (name: string) => {
    const index = partGroups.findIndex((group) => group === name)
    return index < 0 ? partGroups.length : index
  }
  return groups.toSorted((a, b) => positionOf(a) - positionOf(b))
}

/** Of some categories, in that order. */
export function groupsOf(categories: readonly { readonly group: string }[]): readonly string[] {
  return sortGroups([...new Set(categories.map(({ group }) => group))])
}

export function groupTab(name: string, t: Translate) {
  const group = partGroups.find((known) => known === name)
  return { name, title: catalogueName(t, name), icon: group ? icons[group] : ('filter-all-m' as const) }
}
