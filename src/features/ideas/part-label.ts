import type { CatalogPart } from '../../core/models/catalog-part'
import type { Text, Translate } from '../../l10n'

/** The server names them in English only. */
const colours: readonly Text[] = [
  'Reds',
  'Oranges',
  'Yellows',
  'Blues',
  'Greens',
  'Turquoises',
  'Browns',
  'Purples',
  'Pinks',
  'Blacks',
  'Grays',
  'Whites',
]

export function partName({ name, categoryName, size, partNumber }: CatalogPart): string {
  return name || `${categoryName} ${size}`.trim() || partNumber
}

/** What a part is, for those who don't see its picture. */
export function partLabel(t: Translate, part: CatalogPart): string {
  const colour = colours.find((known) => known === part.colorName)
  return colour ? `${partName(part)}, ${t(colour)}` : partName(part)
}
