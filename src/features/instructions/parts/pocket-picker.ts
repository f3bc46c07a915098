import type { CatalogPart } from '../../../core/models/catalog-part'
import { StateHolder } from '../../../core/state-holder'
import { type OnTaken, openMissingPartSheet, openPartSheet, type PartPickerServices } from '../../pile'
import type { InstructionsBloc } from '../instructions-bloc'

/**
 * Lets the user take bricks out of their pockets for the current page. Extends `StateHolder` only because
 * routes can pass nothing else to their pages.
 */
export class PocketPicker extends StateHolder<object> {
  constructor(
    private readonly services: PartPickerServices,
    private readonly instructions: InstructionsBloc,
  ) {
    super({})
  }

  /** Shows which pockets contain a part. `takenCount`: number of bricks already taken for it. */
  async pickPart(part: CatalogPart, takenCount: number): Promise<void> {
    this.instructions.analytics.pocketsShown(this.instructions.state)
    await openPartSheet({
      services: this.services,
      part: { ...part, userQuantity: takenCount },
      onTaken: this.#createOnTaken(part),
    })
  }

  /** Lets the user take another brick in place of a missing part. */
  async pickReplacement(part: CatalogPart, takenCount: number): Promise<void> {
    await openMissingPartSheet({
      services: this.services,
      part: { ...part, userQuantity: takenCount },
      onTaken: this.#createOnTaken(part),
    })
  }

  /**
   * The returned callback always changes the page that was open when it was created. If a change can't be
   * saved, the callback is called again to undo it, and the user may have turned the page by then.
   */
  #createOnTaken({ partNumber }: CatalogPart): OnTaken {
    const { currentPageIndex } = this.instructions.state
    return (brick, isTaken) =>
      void this.instructions.instructionBrickToggled(partNumber, brick, isTaken, currentPageIndex)
  }
}
