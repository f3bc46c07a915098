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
  const findParts = (matches: typeof matchesBeginning) =>
    [...world().parts.values()].filter((part) => wanted.every((word) => matches(part, word)))
  // "2×1" is also the beginning of "2×10" and "2×1×3", which are only wanted if no part is exactly 2×1.
  const exactMatches = findParts(matchesWholeSize)
  const matches = exactMatches.length > 0 ? exactMatches : findParts(matchesBeginning)
  return matches.map((part) => {
    const owned = stock.get(part.number) ?? 0
    return { part, quantity: owned, userQuantity: owned }
  })
}

function matchesBeginning(part: Part, word: string): boolean {
  return [word, swapSides(word)].some((each) => matchesAllWords([each], wordsOf(part)))
}

function matchesWholeSize(part: Part, word: string): boolean {
  if (!/^\d+×\d/.test(word)) return matchesBeginning(part, word)
  return part.size === word || part.size === swapSides(word)
}

/** Synonyms that users search for, by the word in the English name of the part. */
const synonyms: Readonly<Record<string, string>> = {
  Arch: 'bridge Brücke puente pont мост 桥',
  Bar: 'rod stick Stab palo bâton палка 棍',
  Brick: 'block Klotz bloque кубик',
  Dish: 'bowl Schale Teller cuenco assiette bol миска 盘子',
  Flag: 'Flagge',
  Flower: 'цветок',
  Gear: 'cog',
  Glass: 'pane Scheibe',
  Goblet: 'cup glass Becher Tasse Glas vaso tasse verre чашка стакан 杯子',
  Horn: 'claw Kralle garra griffe коготь 爪',
  Jewel: 'diamond gem Diamant diamante diamant алмаз 钻石',
  Leaves: 'leaf Blatt',
  Panel: 'wall Mauer pared mur стена 墙',
  Petals: 'flower Blume flor fleur цветок',
  Pin: 'peg Stift',
  Plate: 'flat flach plano plana plat плоский 扁 薄',
  Seat: 'chair Stuhl silla chaise стул 椅子',
  Slope: 'roof Dachstein pendiente tejado techo toit крыша 屋顶',
  Smile: 'face Gesicht cara visage лицо 脸',
  Swirl: 'cream Eis helado glace мороженое 冰淇淋',
  Tile: 'flat smooth flach glatt plano plana liso lisa plat lisse плоский гладкий 扁 薄 光滑',
  Tooth: 'claw Kralle garra griffe коготь 爪',
  Tread: 'chain track Raupe chaîne цепь 链',
  Tree: 'Tannenbaum Weihnachtsbaum Baum árbol arbre дерево 树',
  Tyre: 'tire шина 轮胎',
  Wedge: 'wing Flügel ala aile крыло 翅膀',
  Window: '窗户',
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
