import { world, type Part } from '../../bricks/world'
import { supportedLanguageCodes, translateName } from '../../language'
import { matchesAllWords, removeArticles, toSearchWords } from '../search'
import { removeColourWords } from './colour-words'
import type { PartAmount } from './part'
import type { Stock } from './stock'

/**
 * Finds parts by a search text, with the quantities from `stock`. Each word must be the beginning of a word
 * in the part's number, size, name, category or group, in any language. Colours are ignored. Parts that
 * contain the words themselves come first.
 */
export function searchParts(text: string | null | undefined, stock: Stock): PartAmount[] {
  const wanted = toWantedWords(text ?? '')
  const findParts = (matches: typeof matchesBeginning) =>
    [...world().parts.values()].filter((part) => wanted.every((word) => matches(part, word)))
  // "2×1" is also the beginning of "2×10" and "2×1×3", which are only wanted if no part is exactly 2×1.
  const exactMatches = findParts(matchesWholeSize)
  const matches = exactMatches.length > 0 ? exactMatches : findParts(matchesBeginning)
  // For a brick with a hole, Chinese users write "带孔的砖块", but the part's name is "砖块 1 x 2（带孔）".
  if (matches.length === 0 && text && /\S的\S/.test(text))
    return searchParts(text.replaceAll('的', ' '), stock)
  // "Cone" is also the beginning of the Spanish "conector", and the German "Tür" of "turntable".
  const hasAllWords = (part: Part) => wanted.every((word) => includesWord(part, word))
  const wholeWordsFirst = matches.toSorted((one, other) => +hasAllWords(other) - +hasAllWords(one))
  return wholeWordsFirst.map((part) => {
    const owned = stock.get(part.number) ?? 0
    return { part, quantity: owned, userQuantity: owned }
  })
}

function toWantedWords(text: string): readonly string[] {
  const words = removeArticles(removeColourWords(toSearchWords(text)))
  // Builders also write "axle 3L" for a length, and "gear 8T" for a number of teeth.
  return words.map((word) => word.replace(/^(\d+)[lt]$/, '$1'))
}

function matchesBeginning(part: Part, word: string): boolean {
  return [word, swapSides(word)].some((each) => matchesAllWords([each], wordsOf(part)))
}

function matchesWholeSize(part: Part, word: string): boolean {
  if (!/^\d+×\d/.test(word)) return matchesBeginning(part, word)
  return part.size === word || part.size === swapSides(word)
}

/** Whether the part contains the whole word. Sizes and part numbers always count as whole words. */
function includesWord(part: Part, word: string): boolean {
  return /^\d+×|^\d{3}/.test(word) || wordsOf(part).includes(word)
}

/** Synonyms that users search for, by words in the English name, category or group of the part. */
const synonyms: Readonly<Record<string, string>> = {
  Arch: 'bridge Brücke puente pont мост 桥',
  Axle: 'Kreuzachse',
  Ball: 'Kugelgelenk',
  Bar: 'rod stick Stab palo bâton палка 棍',
  Beam: 'liftarm Balken',
  Bracket: 'Winkelplatte уголок 支架',
  Brick: 'block Klotz Baustein bloque кубик 积木',
  'Brick Round': 'cylinder Zylinder cilindro cylindre цилиндр 圆砖 圆柱',
  Bush: 'bushing',
  Carrot: 'Karotte',
  Clip: 'pince pinza клипса',
  '2 Clips': 'pince pinza клипса',
  Corner: 'Ecke coin угол',
  Curved: 'gebogen gewölbt courbe 弧形',
  'Curved Slopes': 'Bogenstein 弧面砖',
  Dish: 'bowl Schale Teller cuenco assiette bol миска 盘子',
  Eye: 'yeux',
  Fence: 'barrière 栏杆',
  Flag: 'Flagge флаг',
  Flower: 'цветок',
  Gear: 'cog шестерня',
  Glass: 'pane Scheibe',
  Goblet: 'cup glass Becher Tasse Glas vaso tasse verre чашка стакан 杯子',
  'Half Round': 'semicircle Halbkreis',
  Handle: 'Henkel',
  Hole: 'Lochstein Lochplatte дырка 洞',
  Holes: 'Lochstein Lochplatte дырка 洞',
  Horn: 'claw spike Kralle Stachel garra griffe коготь 爪',
  Inverted: 'upside down',
  Jewel: 'diamond gemstone crystal Diamant Kristall diamante diamant алмаз 钻石',
  Large: 'big',
  Leaves: 'leaf Blatt Busch',
  Lever: 'joystick',
  Log: 'wood Holz',
  Masonry: 'wall',
  Minifigs: 'Männchen bonhomme muñeco человечек 小人 人偶',
  Mudguard: 'fender',
  Panel: 'wall Mauer pared mur стена 墙',
  Petals: 'flower Blume flor fleur цветок',
  Pin: 'peg Stift пин',
  Plate: 'flat flach plano plana plat плоский 扁 薄 thin dünn Plättchen пластинка',
  'Plate Round': 'Rundplatte 圆板',
  Propeller: 'Rotor винт',
  Round: 'circle rund Kreis círculo cercle круг',
  Seat: 'chair Stuhl silla chaise стул 椅子',
  Slope:
    'roof Schräge Dachstein Dachziegel pendiente tejado techo toit крыша 屋顶 斜坡 inclinado incliné наклонный',
  'Slope Low': 'cheese Käse',
  Smile: 'face smiley Gesicht cara visage лицо 脸',
  Swirl: 'ice cream Eis helado glace мороженое 冰淇淋',
  Technic: 'Technik',
  Teeth: 'tooth',
  Tile: 'flat smooth flach glatt Kachel plano plana liso lisa baldosa azulejo plat lisse плоский гладкий 扁 薄 光滑 carreau 光板',
  'Tile Round': 'Rundfliese',
  Tooth: 'claw Kralle garra griffe коготь 爪 牙齿',
  Tread: 'chain track Raupe cadena chaîne цепь 链',
  Tree: 'fir Christmas Tannenbaum Weihnachtsbaum Baum árbol arbre дерево 树 圣诞树',
  Turntable: 'Drehscheibe',
  Tyre: 'tire rim Felge llanta jante шина 轮胎',
  Wedge: 'wing Flügel ala aile крыло 翅膀',
  Window: '窗户',
  Windscreen: 'windshield Frontscheibe cockpit',
  'with 1 Stud': 'jumper',
}

const wordsCache = new WeakMap<Part, string[]>()

function wordsOf(part: Part): string[] {
  let words = wordsCache.get(part)
  if (!words) {
    const { number, name, category, group, size } = part
    const names = [name, category, group].flatMap((name) =>
      supportedLanguageCodes.map((language) => translateName(name, language)),
    )
    const englishNames = ` ${name} ${category} ${group} `
    const synonymsOfPart = Object.entries(synonyms).flatMap(([words, others]) =>
      englishNames.includes(` ${words} `) ? others : [],
    )
    const mergedNumbers = [...world().mergedParts].flatMap(([merged, into]) =>
      into === number ? merged : [],
    )
    const texts = [number, ...mergedNumbers, size, ...names, ...synonymsOfPart]
    words = [...new Set(texts.flatMap(toSearchWords))]
    wordsCache.set(part, words)
  }
  return words
}

/** Reverses a size: "2×4" becomes "4×2". */
function swapSides(word: string): string {
  return word.replace(/^(\d+)×(\d+)/, '$2×$1')
}
