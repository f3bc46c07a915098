import type { CatalogPart } from '../../../core/models/catalog-part'
import { StateHolder } from '../../../core/state-holder'
import { openMissingPartSheet, openPartSheet, type PartPickerServices, TakenBricks } from '../../pile'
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

  /** Shows which pockets contain a part. `takenIds`: bricks already taken for it. */
  async pickPart(part: CatalogPart, takenIds: readonly string[]): Promise<void> {
    this.instructions.analytics.pocketsShown(this.instructions.state)
    await openPartSheet({ services: this.services, part, taken: this.#trackTaken(part, takenIds) })
  }

  /** Lets the user take another brick in place of a missing part. */
  async pickReplacement(part: CatalogPart, takenIds: readonly string[]): Promise<void> {
    await openMissingPartSheet({ services: this.services, part, taken: this.#trackTaken(part, takenIds) })
  }

  /**
   * Records all changes for the page that is open now. If a change can't be saved, it is reverted, and the
   * user may have turned the page by then.
   */
  #trackTaken({ partNumber }: CatalogPart, takenIds: readonly string[]): TakenBricks {
    const { currentPageIndex } = this.instructions.state
    return new TakenBricks(
      takenIds,
      (brick, isTaken) =>
        void this.instructions.instructionBrickToggled(partNumber, brick, isTaken, currentPageIndex),
    )
  }
}
