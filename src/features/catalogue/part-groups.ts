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

/**
 * Returns a label such as "Bricks, Slopes", or only "Bricks" if the category has the same name as its group in
 * the user's language.
 */
export function categoryLabel(
  part: { readonly partGroup: string; readonly partCategory: string },
  t: Translate,
): string {
  const { partGroup, partCategory } = part
  const [group, kind] = [partGroup, partCategory].map((name) => catalogueName(t, name)) as [string, string]
  return group === kind ? group : t('kindInGroup', { group, kind })
}

/** If group and category have the same name, the label is in the singular: "Brick 2×4", not "Bricks 2×4". */
const singularNames: Readonly<Record<string, Text | undefined>> = { Bricks: 'Brick %d', Plates: 'Plate %d' }

/** Returns a label such as "Brick 2×4" or "Bricks, Slopes 2×1". */
export function categoryLabelWithSize(
  part: { readonly partGroup: string; readonly partCategory: string; readonly partSize: string },
  t: Translate,
): string {
  const { partGroup, partCategory, partSize } = part
  const singularName = partGroup === partCategory && partSize && singularNames[partCategory]
  return singularName ? t(singularName).replace('%d', partSize) : `${categoryLabel(part, t)} ${partSize}`
}

/** Returns a label such as "Brick 2×4", or "Unknown" for a part without a number. */
export function partTitle(part: PartShape, t: Translate): string {
  return isUnknown(part) ? catalogueName(t, part.partNum) : categoryLabelWithSize(part, t)
}

/** Sorts groups in a fixed order. Groups that the app doesn't know come last. */
export function sortGroups(groups: readonly string[]): readonly string[] {
  const positionOf = (name: string) => {
    const index = partGroups.findIndex((group) => group === name)
    return index < 0 ? partGroups.length : index
  }
  return groups.toSorted((a, b) => positionOf(a) - positionOf(b))
}

/** Returns the groups of these categories, sorted and without duplicates. */
export function groupsOf(categories: readonly { readonly group: string }[]): readonly string[] {
  return sortGroups([...new Set(categories.map(({ group }) => group))])
}

export function groupTab(name: string, t: Translate) {
  const group = partGroups.find((known) => known === name)
  return { name, title: catalogueName(t, name), icon: group ? icons[group] : ('filter-all-m' as const) }
}
