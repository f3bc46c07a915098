import type { Part, PartCount } from '../../bricks/world'
import { world } from '../../bricks/world'
import { colouredPicture } from './pictures'

/** A part in one of its colours. */
export interface ColouredPart {
  readonly picture?: string
  readonly colourFamily?: string
}

/** A part with its quantities, for the GraphQL type `POMPart`. The colour is only set where it matters. */
export interface PartAmount extends ColouredPart {
  readonly part: Part
  /** How many bricks an idea or instruction page needs. In lists of the user's bricks: how many they have. */
  readonly quantity?: number
  /** How many bricks the user has. */
  readonly userQuantity?: number
  /** Further colours in which the part is needed. `colourFamily` is the most frequent one. */
  readonly otherColours?: readonly ColouredPart[]
}

/** Adds up parts that only differ in colour, because users build with the colours that they have. */
export function sumByPartNumber(parts: readonly PartCount[]): PartAmount[] {
  const amounts = new Map<string, Map<string, number>>()
  for (const { part, colour, quantity } of parts) {
    const colours = amounts.get(part) ?? new Map<string, number>()
    amounts.set(part, colours.set(colour, (colours.get(colour) ?? 0) + quantity))
  }
  return [...amounts].flatMap(([number, colours]) => {
    const part = world().parts.get(number)
    if (!part) return []
    const mostFrequentFirst = [...colours].toSorted(([, one], [, other]) => other - one)
    const [first, ...otherColours] = mostFrequentFirst.map(([colour]) => ({
      picture: colouredPicture(part, colour),
      colourFamily: world().colours.get(colour)?.family,
    }))
    const quantity = mostFrequentFirst.reduce((sum, [, count]) => sum + count, 0)
    return [{ part, quantity, ...first, otherColours }]
  })
}
