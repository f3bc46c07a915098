import type { Part, PartCount } from '../../bricks/world'
import { world } from '../../bricks/world'
import { colouredPicture } from './pictures'

/** A part as an answer shows it. */
export interface PartAmount {
  readonly part: Part
  /** How many the idea, page or set around it needs. */
  readonly quantity?: number
  /** How many the user has. */
  readonly userQuantity?: number
  /** Its picture and the family of its colour, when it is to be shown in one. */
  readonly picture?: string
  readonly colourFamily?: string
}

/** Adds up what differs in colour only: people build with the colours that they have. */
export function byNumber(parts: readonly PartCount[]): PartAmount[] {
  const amounts = new Map<string, { quantity: number; colour: string; most: number }>()
  for (const { part, colour, quantity } of parts) {
    const known = amounts.get(part)
    if (!known) amounts.set(part, { quantity, colour, most: quantity })
    else {
      known.quantity += quantity
      if (quantity > known.most) Object.assign(known, { colour, most: quantity })
    }
  }
  return [...amounts].flatMap(([number, { quantity, colour }]) => {
    const part = world().parts.get(number)
    const colourFamily = world().colours.get(colour)?.family
    return part ? [{ part, quantity, picture: colouredPicture(part, colour), colourFamily }] : []
  })
}
