import { isEqual } from '../../../core/is-equal'
import { LoadingHolder } from '../../../core/loading-holder'
import type { LoadStatus } from '../../../core/models/load-status'
import type { PartShape } from '../../../core/models/part-shape'
import type { Brick } from '../../../core/models/brick'
import type { ScanSummary } from '../../../core/models/scan-summary'
import type { PickServices } from '../../../core/services'
import {
  filterBricks,
  noFilter,
  type BrickFilter,
  applicableFilter,
  type TransparencyFilter,
} from './brick-filter'
import { EditableBricks } from './editable-bricks'

/** Services needed for editing bricks, on any page. */
export type BrickServices = PickServices<'api' | 'events' | 'status' | 'scans' | 'catalogue' | 'tips'>

export interface ColourChoice {
  readonly name: string
  readonly isTransparent: boolean
}

interface BricksPageState {
  readonly status: LoadStatus
  /** The scans that contain the bricks. */
  readonly scans: readonly ScanSummary[]
  readonly filter: BrickFilter
  /**
   * The bricks that match the filter. The list isn't updated after each change, so that nothing moves below
   * the user's finger; `EditableBricks.currentBrick` returns the current state of a brick.
   */
  readonly shownBricks: readonly Brick[]
}

interface LoadedBricks {
  readonly scans: readonly ScanSummary[]
  readonly bricks: readonly Brick[]
}

/** State of a page with bricks from one or more scans, which the user can filter and edit. */
export class BricksPageBloc extends LoadingHolder<BricksPageState> {
  readonly pile: EditableBricks
  readonly #latestLoad = this.createLatestGuard()
  readonly load = this.createLoader({
    latestGuard: this.#latestLoad,
    request: () => this.#fetchUntilUnchanged(),
    onSuccess: (loaded) => this.#applyLoaded(loaded),
    onStatus: (status) => this.#applyStatus(status),
  })
  /** Reloads the bricks after a change on another page or phone. */
  readonly #revalidate = this.createLoader({
    latestGuard: this.#latestLoad,
    request: () => this.#fetchUntilUnchanged(),
    onSuccess: (loaded) => {
      if (isEqual(loaded.bricks, loaded.savedBricks)) this.emit({ scans: loaded.scans })
      else this.#applyLoaded(loaded)
    },
    onStatus: (status) => this.#applyStatus(status),
  })

  constructor(
    readonly services: BrickServices,
    private readonly fetch: () => Promise<LoadedBricks>,
    isIncluded: (brick: Brick) => boolean,
  ) {
    super(services.events, { status: 'initial', scans: [], filter: noFilter, shownBricks: [] })
    this.pile = new EditableBricks(services, isIncluded)
    this.onClose(
      () => this.pile.close(),
      services.events.on('UserChanged', () => {
        // Nothing of the previous user may stay visible.
        this.#clear()
        void this.load()
      }),
      services.events.on('PartsChanged', ({ by }) => {
        if (by !== this.pile && this.state.status === 'success')
          void this.#revalidate({ isUserInitiated: false })
      }),
    )
    // Shows changes that were saved on other pages. `pile` has already applied them, because it subscribed to
    // the event first.
    this.onClose(services.events.on('BricksSaved', ({ by }) => by !== this.pile && this.updateShownBricks()))
  }

  /** Loads the bricks, and again if the user has changed some before the server responded. */
  async #fetchUntilUnchanged(): Promise<LoadedBricks & { readonly savedBricks: readonly Brick[] }> {
    for (;;) {
      const savedBricks = await this.pile.whenSaved()
      const loaded = await this.fetch()
      if ((await this.pile.whenSaved()) === savedBricks) return { ...loaded, savedBricks }
    }
  }

  #applyLoaded({ scans, bricks }: LoadedBricks): void {
    this.emit({ status: 'success', scans })
    this.pile.bricksLoaded(bricks)
    this.updateShownBricks()
  }

  #applyStatus(status: LoadStatus): void {
    if (status === 'gone') this.#clear()
    this.emit({ status })
  }

  #clear(): void {
    this.emit({ scans: [], shownBricks: [] })
    this.pile.bricksLoaded([])
  }

  /**
   * Applies the filter again after changes. Changed bricks may move or disappear, so this isn't called when
   * the user removes or restores a brick.
   */
  updateShownBricks(): void {
    this.#applyFilter(this.state.filter)
  }

  /** Shows only bricks of this colour, or all colours if it was selected before. */
  colorTapped(name: string): void {
    const { filter } = this.state
    this.#applyFilter({ ...filter, colour: name === filter.colour ? '' : name })
  }

  transparencyFilterChanged(transparency: TransparencyFilter): void {
    this.#applyFilter({ ...this.state.filter, transparency })
  }

  /**
   * Removes a brick from its scan, or restores it. Like the methods below, it throws if the change can't be
   * saved.
   */
  async brickAvailabilityToggled(brick: Brick): Promise<void> {
    await this.pile.bricksChanged([brick], { isAvailable: !brick.isAvailable })
    this.#hideDeletedBricks()
  }

  brickReplaced(brick: Brick, shape: PartShape): Promise<void> {
    return this.#updateWhileSaving(this.pile.bricksChanged([brick], shape))
  }

  brickColorChanged(brick: Brick, { name, isTransparent }: ColourChoice): Promise<void> {
    return this.#updateWhileSaving(this.pile.bricksChanged([brick], { colorName: name, isTransparent }))
  }

  async #updateWhileSaving(saving: Promise<void>): Promise<void> {
    this.updateShownBricks()
    try {
      await saving
      this.#hideDeletedBricks()
    } catch (error) {
      this.updateShownBricks()
      throw error
    }
  }

  /** Hides bricks that turned out to be deleted on another phone. All others keep their positions. */
  #hideDeletedBricks(): void {
    this.emit({ shownBricks: this.state.shownBricks.filter((brick) => this.pile.currentBrick(brick)) })
  }

  #applyFilter(requestedFilter: BrickFilter): void {
    const { bricks } = this.pile.state
    const filter = applicableFilter(bricks, requestedFilter)
    this.emit({ filter, shownBricks: filterBricks(bricks, filter) })
  }
}
