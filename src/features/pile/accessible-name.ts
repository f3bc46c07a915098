import type { Brick } from '../../core/models/brick'
import { catalogueName, type Translate } from '../../l10n'

/** Describes a brick for screen readers by its shape and colour, and whether it was removed. */
export function accessibleNameOf({ partName, colorName, isAvailable }: Brick, t: Translate): string {
  const words = [
    catalogueName(t, partName) || t('Unknown'),
    catalogueName(t, colorName),
    !isAvailable && t('Removed'),
  ]
  return words.filter(Boolean).join(', ')
}
