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

/** What a part is, for those who don't see its picture. */
export function partLabel(t: Translate, part: CatalogPart): string {
  const { name, categoryName, size, partNumber, colorName } = part
  const words = name || `${categoryName} ${size}`.trim() || partNumber
  const colour = colours.find((known) => known === colorName)
  return colour ? `${words}, ${t(colour)}` : words
}
