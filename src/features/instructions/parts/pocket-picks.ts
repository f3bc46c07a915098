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
  async pickPart(part: CatalogPart, takenCount: number): Promise<void> {
    this.instructions.analytics.pocketsShown(this.instructions.state)
    await openPartSheet({
      services: this.services,
      part: { ...part, userQuantity: takenCount },
      onTaken: this.#createOnTaken(part),
    })
  }

  /** Nobody has the part; something else of the user's may do. */
  async pickReplacement(part: CatalogPart, takenCount: number): Promise<void> {
    await openMissingPartSheet({
      services: this.services,
      part: { ...part, userQuantity: takenCount },
      onTaken: this.#createOnTaken(part),
    })
  }

  /** To the page that is open now: what could not be saved is taken back later, from whatever page. */
  #createOnTaken({ partNumber }: CatalogPart): OnTaken {
    const { currentPageIndex } = this.instructions.state
    return (piece, isTaken) =>
      void this.instructions.instructionPartToggled(partNumber, piece, isTaken, currentPageIndex)
  }
}
