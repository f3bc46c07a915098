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
  readonly shown: readonly PilePart[]
}

interface Found {
  readonly scans: readonly ScanSummary[]
  readonly parts: readonly PilePart[]
}

/** Shows bricks of one or several piles, filtered, and lets the user put them right. `load` brings them. */
export class PartsPageBloc extends LoadingHolder<PartsPageState> {
  readonly pile: PileParts
  readonly #newest = this.createLatestGuard()
  readonly load = this.createLoader({
    latest: this.#newest,
    request: () => this.fetch(),
    onSuccess: (found) => this.#loaded(found),
    onStatus: (status) => this.#tell(status),
  })
  /** The bricks as another phone has left them. Whatever the user does here meanwhile is not undone by it. */
  readonly #revalidate: Load = this.createLoader({
    latest: this.#newest,
    request: async () => {
      const known = await this.pile.whenSaved()
      return { known, found: await this.fetch(), now: await this.pile.whenSaved() }
    },
    onSuccess: ({ known, found, now }) => {
      if (now !== known) void this.#revalidate({ isUserInitiated: false })
      else if (isEqual(found.parts, known)) this.emit({ scans: found.scans })
      else this.#loaded(found)
    },
    onStatus: (status) => this.#tell(status),
  })

  constructor(
    readonly services: PartServices,
    private readonly fetch: () => Promise<Found>,
    belongs: (part: PilePart) => boolean,
  ) {
    super(services.events, { status: 'initial', scans: [], filter: noFilter, shown: [] })
    this.pile = new PileParts(services, belongs)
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

  #loaded({ scans, parts }: Found): void {
    this.emit({ status: 'success', scans })
    this.pile.partsLoaded(parts)
    this.sortParts()
  }

  #tell(status: LoadStatus): void {
    if (status === 'gone') this.#clear()
    this.emit({ status })
  }

  #clear(): void {
    this.emit({ scans: [], shown: [] })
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
    this.#deletedHidden()
  }

  partReplaced(part: PilePart, shape: PartShape): Promise<void> {
    return this.#changed(this.pile.partsChanged([part], shape))
  }

  partColorChanged(part: PilePart, { name, isTransparent }: ColourChoice): Promise<void> {
    return this.#changed(this.pile.partsChanged([part], { colorName: name, isTransparent }))
  }

  async #changed(saving: Promise<void>): Promise<void> {
    this.sortParts()
    try {
      await saving
      this.#deletedHidden()
    } catch (error) {
      this.sortParts()
      throw error
    }
  }

  /** Another phone may have deleted a brick, which is known once it is changed here. All others keep their places. */
  #deletedHidden(): void {
    this.emit({ shown: this.state.shown.filter((part) => this.pile.currentPart(part)) })
  }

  #sort(wanted: PartFilter): void {
    const { parts } = this.pile.state
    const filter = applicableFilter(parts, wanted)
    this.emit({ filter, shown: filterParts(parts, filter) })
  }
}
