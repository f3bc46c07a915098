import type { PilePart } from '../../core/models/pile-part'
import { catalogueName, type Translate } from '../../l10n'

/** What a brick is called for whoever can't see it: its kind and its colour. */
export function accessibleNameOf({ partName, colorName, isAvailable }: PilePart, t: Translate): string {
  const words = [
    catalogueName(t, partName) || t('Unknown'),
    catalogueName(t, colorName),
    !isAvailable && t('Removed'),
  ]
  return words.filter(Boolean).join(', ')
}
