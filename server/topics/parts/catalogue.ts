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

/** What people look for that is no category of its own: a word of the parts' names, and the same in other languages. */
const otherWords: Readonly<Record<string, string>> = {
  Antenna: 'Antenne antena антенна 天线',
  Cone: 'Kegel cono cône конус 圆锥',
  Flower: 'Blume flor fleur цветок 花',
  Gear: 'cog Zahnrad engranaje engrenage шестерёнка 齿轮',
  Head: 'Kopf cabeza tête голова 头',
  Hinge: 'Scharnier bisagra charnière шарнир 铰链',
  Propeller: 'hélice пропеллер 螺旋桨',
  Slope: 'roof Dachstein tejado toit крыша 屋顶',
  Steering: 'Lenkrad volante volant руль 方向盘',
  Tree: 'Baum árbol arbre дерево 树',
  Tyre: 'tire Reifen neumático pneu шина 轮胎',
}

const known = new WeakMap<Part, string[]>()

function wordsOf(part: Part): string[] {
  let words = known.get(part)
  if (!words) {
    const { number, name, category, group, size } = part
    const kinds = [category, group].flatMap((kind) =>
      supportedLanguageCodes.map((language) => translate(kind as Text, language)),
    )
    const others = name.split(' ').map((word) => otherWords[word] ?? '')
    words = [...new Set([number, name, size, ...kinds, ...others].flatMap(toWords))]
    known.set(part, words)
  }
  return words
}
