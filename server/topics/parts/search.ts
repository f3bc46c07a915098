import { world, type Part } from '../../bricks/world'
import { supportedLanguageCodes, translateName } from '../../language'
import { matchesAllWords, toSearchWords } from '../search'
import { removeColourWords } from './colour-words'
import type { PartAmount } from './part'
import type { Stock } from './stock'

/**
 * Finds parts by a search text, with the quantities from `stock`. Each word must be the beginning of a word
 * in the part's number, size, name, category or group, in any language. Colours are ignored.
 */
export function searchParts(text: string | null | undefined, stock: Stock): PartAmount[] {
  const wanted = removeColourWords(toSearchWords(text ?? ''))
  const matches = [...world().parts.values()].filter((part) =>
    wanted.every(
      (word) => matchesAllWords([word], wordsOf(part)) || matchesAllWords([swapSides(word)], wordsOf(part)),
    ),
  )
  return matches.map((part) => {
    const owned = stock.get(part.number) ?? 0
    return { part, quantity: owned, userQuantity: owned }
  })
}

/** Synonyms that users search for, by the word in the English name of the part. */
const synonyms: Readonly<Record<string, string>> = {
  Brick: 'block Klotz bloque кубик',
  Flower: 'цветок',
  Gear: 'cog',
  Plate: 'flat flach plano plana plat плоский 扁 薄',
  Slope: 'roof Dachstein tejado toit крыша 屋顶',
  Tile: 'flat smooth flach glatt plano plana liso lisa plat lisse плоский гладкий 扁 薄 光滑',
  Tree: 'Baum árbol arbre дерево 树',
  Tyre: 'tire шина 轮胎',
}

const wordsCache = new WeakMap<Part, string[]>()

function wordsOf(part: Part): string[] {
  let words = wordsCache.get(part)
  if (!words) {
    const { number, name, category, group, size } = part
    const names = [name, category, group].flatMap((name) =>
      supportedLanguageCodes.map((language) => translateName(name, language)),
    )
    const synonymsOfPart = name.split(' ').map((word) => synonyms[word] ?? '')
    words = [...new Set([number, size, ...names, ...synonymsOfPart].flatMap(toSearchWords))]
    wordsCache.set(part, words)
  }
  return words
}

/** Reverses a size: "2×4" becomes "4×2". */
function swapSides(word: string): string {
  return word.replace(/^(\d+)×(\d+)/, '$2×$1')
}
