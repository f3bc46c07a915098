import { world, type Part } from '../../bricks/world'
import type { Text } from '../../../src/l10n/languages'
import { supportedLanguageCodes, translate } from '../../language'
import { matches, toWords } from '../search'
import type { PartAmount } from './part'
import type { Stock } from './stock'

/** Every word must begin a word of the part's number, name or size, or of its category or group in any language. */
export function searchParts(text: string | null | undefined, stock: Stock): PartAmount[] {
  const wanted = toWords(text ?? '')
  const found = [...world().parts.values()].filter((part) => matches(wanted, wordsOf(part)))
  return found.map((part) => {
    const owned = stock.get(part.number) ?? 0
    return { part, quantity: owned, userQuantity: owned }
  })
}

const known = new WeakMap<Part, string[]>()

function wordsOf(part: Part): string[] {
  let words = known.get(part)
  if (!words) {
    const { number, name, category, group, size } = part
    const kinds = [category, group].flatMap((kind) =>
      supportedLanguageCodes.map((language) => translate(kind as Text, language)),
    )
    words = [...new Set([number, name, size, ...kinds].flatMap(toWords))]
    known.set(part, words)
  }
  return words
}
