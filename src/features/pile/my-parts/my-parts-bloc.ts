import { LoadedBloc } from '../../../core/loaded-bloc'
import { isUnknown } from '../../../core/models/part-shape'
import { fetchOwnParts, type OwnParts, PartBrowserBloc, searchCatalogParts } from '../../catalogue'
import type { ExportServices } from '../../pockets'
import type { PartServices, PartsPageBloc } from '../parts/parts-page-bloc'
import { PocketPartsBloc } from '../parts/pocket-parts-bloc'

interface BrowserLocation {
  readonly group: string
  readonly category?: string
}

/** Every part of all pockets, and where the user is among them. */
export class MyPartsBloc extends LoadedBloc<OwnParts> {
  readonly browser: PartBrowserBloc
  /** Bricks that nobody has named yet, in their pockets. */
  readonly unknown: PartsPageBloc

  constructor(
    readonly services: PartServices & ExportServices,
    initialLocation: BrowserLocation = { group: 'All' },
  ) {
    const { api, events } = services
    super(events, () => fetchOwnParts(api))
    this.browser = new PartBrowserBloc((query) => searchCatalogParts(api, query), initialLocation, events)
    this.unknown = new PocketPartsBloc(services, async () => (await fetchOwnParts(api)).unknown, isUnknown)
    this.onClose(
      () => this.browser.close(),
      () => this.unknown.close(),
      events.on('PartsChanged', () => {
        void this.load()
        // What was found tells how many there are, too.
        if (this.browser.state.results) void this.browser.searchRequested()
      }),
      this.browser.on('group', (group) => group === 'Unknown' && void this.unknown.load()),
      this.on('data', () => this.#leaveEmptyGroup()),
    )
  }

  /** Of the group that was asked for the user may have nothing. A brick that was just taken out can still come back. */
  #leaveEmptyGroup(): void {
    const { group } = this.browser.state
    const { categories = [], unknown = [] } = this.state.data ?? {}
    const hasParts =
      group === 'All' ||
      (group === 'Unknown'
        ? unknown.length + this.unknown.pile.state.parts.length > 0
        : categories.some((category) => category.group === group))
    if (!hasParts) this.browser.groupSelected('All')
  }
}
