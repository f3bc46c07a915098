import type { CatalogPart } from '../../../core/models/catalog-part'
import { StateHolder } from '../../../core/state-holder'
import { type OnTaken, openMissingPartSheet, openPartSheet, type PartPickerServices } from '../../pile'
import type { InstructionsBloc } from '../instructions-bloc'

/** Takes pieces out of the user's pockets for the page that is being built. */
export class PocketPicks extends StateHolder<object> {
  constructor(
    private readonly services: PartPickerServices,
    private readonly instructions: InstructionsBloc,
  ) {
    super({})
  }

  /** Shows where a part lies. `taken`: how many pieces there are for it by now. */
  async pickPart(part: CatalogPart, taken: number): Promise<void> {
    this.instructions.analytics.pocketsShown(this.instructions.state)
    await openPartSheet({
      services: this.services,
      part: { ...part, userQuantity: taken },
      onTaken: this.#creditTo(part),
    })
  }

  /** Nobody has the part; something else of the user's may do. */
  async pickReplacement(part: CatalogPart, taken: number): Promise<void> {
    await openMissingPartSheet({
      services: this.services,
      part: { ...part, userQuantity: taken },
      onTaken: this.#creditTo(part),
    })
  }

  /** To the page that is open now: what could not be saved is taken back later, from whatever page. */
  #creditTo({ partNumber }: CatalogPart): OnTaken {
    const { currentPageIndex } = this.instructions.state
    return (piece, isTaken) =>
      void this.instructions.instructionPartToggled(partNumber, piece, isTaken, currentPageIndex)
  }
}
