import { isEqual } from '../../../core/is-equal'
import { type Load, LoadingHolder } from '../../../core/loading-holder'
import type { LoadStatus } from '../../../core/models/load-status'
import type { PartShape } from '../../../core/models/part-shape'
import type { PilePart } from '../../../core/models/pile-part'
import type { ScanSummary } from '../../../core/models/scan-summary'
import type { PickServices } from '../../../core/services'
import {
  filterParts,
  noFilter,
  type PartFilter,
  applicableFilter,
  type TransparencyFilter,
} from './part-filter'
import { PileParts } from './pile-parts'

/** What it takes to put bricks right, whatever page they are on. */
export type PartServices = PickServices<'api' | 'events' | 'scans' | 'catalogue' | 'tips'>

export interface ColourChoice {
  readonly name: string
  readonly isTransparent: boolean
}

interface PartsPageState {
  readonly status: LoadStatus
  /** Where the bricks lie. */
  readonly scans: readonly ScanSummary[]
  readonly filter: PartFilter
  /**
   * What passes the filter, in its order, as it was when the page was last sorted. A brick that is tapped keeps its place
   * until then: nothing moves below a quick finger, and nothing else is drawn anew. `PileParts.partNow` gives it as it is.
   */
  readonly shownParts: readonly PilePart[]
}

interface LoadedParts {
  readonly scans: readonly ScanSummary[]
  readonly parts: readonly PilePart[]
}

/** Shows bricks of one or several piles, filtered, and lets the user put them right. `load` brings them. */
export class PartsPageBloc extends LoadingHolder<PartsPageState> {
  readonly pile: PileParts
  readonly #latestLoad = this.createLatestGuard()
  readonly load = this.createLoader({
    latest: this.#latestLoad,
    request: () => this.fetch(),
    onSuccess: (loaded) => this.#applyLoaded(loaded),
    onStatus: (status) => this.#applyStatus(status),
  })
  /** The bricks as another phone has left them. Whatever the user does here meanwhile is not undone by it. */
  readonly #revalidate: Load = this.createLoader({
    latest: this.#latestLoad,
    request: async () => {
      const savedBefore = await this.pile.whenSaved()
      return { savedBefore, loaded: await this.fetch(), savedAfter: await this.pile.whenSaved() }
    },
    onSuccess: ({ savedBefore, loaded, savedAfter }) => {
      if (savedAfter !== savedBefore) void this.#revalidate({ isUserInitiated: false })
      else if (isEqual(loaded.parts, savedBefore)) this.emit({ scans: loaded.scans })
      else this.#applyLoaded(loaded)
    },
    onStatus: (status) => this.#applyStatus(status),
  })

  constructor(
    readonly services: PartServices,
    private readonly fetch: () => Promise<LoadedParts>,
    isIncluded: (part: PilePart) => boolean,
  ) {
    super(services.events, { status: 'initial', scans: [], filter: noFilter, shownParts: [] })
    this.pile = new PileParts(services, isIncluded)
    this.onClose(
      () => this.pile.close(),
      services.events.on('UserChanged', () => {
        // Nothing of the user before may stay.
        this.#clear()
        void this.load()
      }),
      services.events.on('PartsChanged', ({ isElsewhere }) => {
        if (isElsewhere && this.state.status === 'success') void this.#revalidate({ isUserInitiated: false })
      }),
    )
    // Another page has changed bricks of this one.
    this.onClose(services.events.on('PilePartsSaved', ({ by }) => by !== this.pile && this.sortParts()))
  }

  #applyLoaded({ scans, parts }: LoadedParts): void {
    this.emit({ status: 'success', scans })
    this.pile.partsLoaded(parts)
    this.sortParts()
  }

  #applyStatus(status: LoadStatus): void {
    if (status === 'gone') this.#clear()
    this.emit({ status })
  }

  #clear(): void {
    this.emit({ scans: [], shownParts: [] })
    this.pile.partsLoaded([])
  }

  /** Everything takes the place that is its own now. */
  sortParts(): void {
    this.#sort(this.state.filter)
  }

  /** Shows one colour only; the second time all again. */
  colorTapped(name: string): void {
    const { filter } = this.state
    this.#sort({ ...filter, colour: name === filter.colour ? '' : name })
  }

  transparencyFilterChanged(transparency: TransparencyFilter): void {
    this.#sort({ ...this.state.filter, transparency })
  }

  /** Takes a brick out of the pile, or puts it back. Like the others below, it throws when that could not be saved. */
  async partAvailabilityToggled(part: PilePart): Promise<void> {
    await this.pile.partsChanged([part], { isAvailable: !part.isAvailable })
    this.#hideDeletedParts()
  }

  partReplaced(part: PilePart, shape: PartShape): Promise<void> {
    return this.#sortWhileSaving(this.pile.partsChanged([part], shape))
  }

  partColorChanged(part: PilePart, { name, isTransparent }: ColourChoice): Promise<void> {
    return this.#sortWhileSaving(this.pile.partsChanged([part], { colorName: name, isTransparent }))
  }

  async #sortWhileSaving(saving: Promise<void>): Promise<void> {
    this.sortParts()
    try {
      await saving
      this.#hideDeletedParts()
    } catch (error) {
      this.sortParts()
      throw error
    }
  }

  /** Another phone may have deleted a brick, which is known once it is changed here. All others keep their places. */
  #hideDeletedParts(): void {
    this.emit({ shownParts: this.state.shownParts.filter((part) => this.pile.currentPart(part)) })
  }

  #sort(requestedFilter: PartFilter): void {
    const { parts } = this.pile.state
    const filter = applicableFilter(parts, requestedFilter)
    this.emit({ filter, shownParts: filterParts(parts, filter) })
  }
}
