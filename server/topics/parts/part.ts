import type { Part } from '../../bricks/world'

/** A part as an answer shows it. */
export interface PartAmount {
  readonly part: Part
  /** How many the idea, page or set around it needs. */
  readonly quantity?: number
  /** How many the user has. */
  readonly userQuantity?: number
}
