import { LoadedBloc } from '../../../core/loaded-bloc'
import { isUnknown } from '../../../core/models/part-shape'
import { fetchOwnParts, type OwnParts, PartBrowserBloc, searchCatalogParts } from '../../catalogue'
import type { ExportServices } from '../../pockets'
import type { BrickServices, BricksPageBloc } from '../bricks/bricks-page-bloc'
import { PocketBricksBloc } from '../bricks/pocket-bricks-bloc'

interface BrowserLocation {
  readonly group: string
  readonly category?: string
}

/** Holds the parts from all pockets, and which group, category or search results the user has opened. */
export class MyPartsBloc extends LoadedBloc<OwnParts> {
  readonly browser: PartBrowserBloc
  /** Bricks without a part number, by pocket. */
  readonly unknown: BricksPageBloc

  constructor(
    readonly services: BrickServices & ExportServices,
    initialLocation: BrowserLocation = { group: 'All' },
  ) {
    const { api, events } = services
    super(events, () => fetchOwnParts(api))
    this.browser = new PartBrowserBloc((query) => searchCatalogParts(api, query), initialLocation, events)
    this.unknown = new PocketBricksBloc(services, async () => (await fetchOwnParts(api)).unknown, isUnknown)
    this.onClose(
      () => this.browser.close(),
      () => this.unknown.close(),
      events.on('PartsChanged', () => void this.load()),
      this.browser.on('group', (group) => group === 'Unknown' && void this.unknown.load()),
      this.unknown.pile.on('bricks', () => this.#leaveEmptyGroup()),
      this.on('data', () => {
        this.#leaveEmptyGroup()
        // The search results include the number of the user's bricks, which has changed too.
        if (this.browser.state.results) void this.browser.searchRequested()
      }),
    )
  }

  /**
   * Deselects a category that has become empty, or shows all groups if the whole group is empty. The group
   * "Unknown" stays open while it contains removed bricks, so that the user can restore them.
   */
  #leaveEmptyGroup(): void {
    const { group, category } = this.browser.state
    const { categories = [], unknown = [] } = this.state.data ?? {}
    const groupCategories = categories.filter((each) => each.group === group)
    const hasParts =
      group === 'All' ||
      (group === 'Unknown'
        ? unknown.length + this.unknown.pile.state.bricks.length > 0
        : groupCategories.length > 0)
    if (!hasParts) this.browser.categorySelected('', 'All')
    else if (!groupCategories.some(({ name }) => name === category)) this.browser.categorySelected('')
  }
}
