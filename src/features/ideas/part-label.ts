import type { CatalogPart } from '../../core/models/catalog-part'
import { catalogueName, type Translate } from '../../l10n'

export function partName(t: Translate, part: CatalogPart): string {
  const { name, categoryName, size, partNumber } = part
  return catalogueName(t, name || `${categoryName} ${size}`.trim()) || partNumber
}

/** Describes a part for screen readers, with its colours. */
export function partLabel(t: Translate, part: CatalogPart): string {
  const colours = [part, ...(part.otherColours ?? [])].map(({ colorName = '' }) =>
    catalogueName(t, colorName),
  )
  return [...new Set([partName(t, part), ...colours])].filter(Boolean).join(', ')
}
