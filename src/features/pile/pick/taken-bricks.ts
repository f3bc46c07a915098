import type { Brick } from '../../../core/models/brick'
import { StateHolder } from '../../../core/state-holder'

interface TakenBricksState {
  readonly ids: ReadonlySet<string>
}

/** The bricks that the user has taken out of their pockets for one part of a build. */
export class TakenBricks extends StateHolder<TakenBricksState> {
  /**
   * Bricks reported to `onChange` as taken. Taking a brick is reported immediately, putting it back only once
   * that is saved.
   */
  readonly #recordedIds: Set<string>
  /** Whether each brick is taken according to the last change that was saved. */
  readonly #savedStates = new Map<string, boolean>()
  /** Identifies the latest toggle of each brick. */
  readonly #latestToggles = new Map<string, object>()

  /** `onChange`: called when the user takes a brick, or puts back any brick, also one of another build. */
  constructor(
    ids: readonly string[],
    private readonly onChange: (brick: Brick, isTaken: boolean) => void,
  ) {
    super({ ids: new Set(ids) })
    this.#recordedIds = new Set(ids)
  }

  /**
   * Called when the user takes a brick or puts it back. `saving`: whether that could be saved. If the last of
   * several quick changes could not, the brick returns to the state that was saved before.
   */
  async brickToggled(brick: Brick, isTaken: boolean, saving: Promise<boolean>): Promise<void> {
    const { partId } = brick
    const toggle = {}
    if (!this.#savedStates.has(partId)) this.#savedStates.set(partId, this.state.ids.has(partId))
    this.#latestToggles.set(partId, toggle)
    this.#show(partId, isTaken)
    if (isTaken) this.#record(brick, true)
    const isSaved = await saving
    if (isSaved) this.#savedStates.set(partId, isTaken)
    if (this.#latestToggles.get(partId) !== toggle) return
    const isNowTaken = this.#savedStates.get(partId)!
    this.#show(partId, isNowTaken)
    // A brick that was put back may have been taken for another page or build, which must lose it, too.
    if (!isNowTaken && (isSaved || this.#recordedIds.has(partId))) this.#record(brick, false)
  }

  #show(partId: string, isTaken: boolean): void {
    const otherIds = [...this.state.ids].filter((id) => id !== partId)
    this.emit({ ids: new Set(isTaken ? [...otherIds, partId] : otherIds) })
  }

  #record(brick: Brick, isTaken: boolean): void {
    if (isTaken) this.#recordedIds.add(brick.partId)
    else this.#recordedIds.delete(brick.partId)
    this.onChange(brick, isTaken)
  }
}
