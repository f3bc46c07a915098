import { world, type Part } from '../../bricks/world'
import { matches, toWords } from '../search'
import type { PartAmount } from './part'
import type { Stock } from './stock'

/** Every word must begin a word of the part's number, name, category, group or size. */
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
    words = toWords([number, name, category, group, size].join(' '))
    known.set(part, words)
  }
  return words
}
