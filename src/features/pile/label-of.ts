import type { PilePart } from '../../core/models/pile-part'
import { brickName, type Translate } from '../../l10n'

/** What a brick is called for whoever can't see it: its kind and its colour. */
export function labelOf({ partName, colorName, isAvailable }: PilePart, t: Translate): string {
  const words = [
    brickName(t, partName) || t('Unknown'),
    brickName(t, colorName),
    !isAvailable && t('Removed'),
  ]
  return words.filter(Boolean).join(', ')
}
