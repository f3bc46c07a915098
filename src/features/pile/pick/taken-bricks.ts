import type { Brick } from '../../../core/models/brick'
import { StateHolder } from '../../../core/state-holder'

interface TakenBricksState {
  readonly ids: ReadonlySet<string>
}

/** The bricks that the user has taken out of their pockets for one part of a build. */
export class TakenBricks extends StateHolder<TakenBricksState> {
  /** `onChange`: called when the user takes a brick, or puts back any brick, also one of another build. */
  constructor(
    ids: readonly string[],
    private readonly onChange: (brick: Brick, isTaken: boolean) => void,
  ) {
    super({ ids: new Set(ids) })
  }

  /**
   * Called when the user takes a brick or puts it back. `saving`: whether that could be saved; if not, it is
   * reverted.
   */
  async brickToggled(brick: Brick, isTaken: boolean, saving: Promise<boolean>): Promise<void> {
    if (isTaken || this.#has(brick)) {
      this.#change(brick, isTaken)
      if (!(await saving)) this.#change(brick, !isTaken)
    } else if ((await saving) && !this.#has(brick)) {
      // The brick was taken for another page or build, which doesn't have it any more.
      this.onChange(brick, false)
    }
  }

  #has({ partId }: Brick): boolean {
    return this.state.ids.has(partId)
  }

  #change(brick: Brick, isTaken: boolean): void {
    if (!isTaken && !this.#has(brick)) return
    const otherIds = [...this.state.ids].filter((id) => id !== brick.partId)
    this.emit({ ids: new Set(isTaken ? [...otherIds, brick.partId] : otherIds) })
    this.onChange(brick, isTaken)
  }
}
