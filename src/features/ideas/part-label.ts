import type { CatalogPart } from '../../core/models/catalog-part'
import { brickName, type Translate } from '../../l10n'

export function partName({ name, categoryName, size, partNumber }: CatalogPart): string {
  return name || `${categoryName} ${size}`.trim() || partNumber
}

/** What a part is, for those who don't see its picture. */
export function partLabel(t: Translate, part: CatalogPart): string {
  return part.colorName ? `${partName(part)}, ${brickName(t, part.colorName)}` : partName(part)
}
