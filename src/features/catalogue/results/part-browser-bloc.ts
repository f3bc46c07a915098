import type { AppEventBus } from '../../../core/events'
import { LoadingHolder } from '../../../core/loading-holder'
import type { CatalogPart } from '../../../core/models/catalog-part'
import type { LoadStatus } from '../../../core/models/load-status'

interface PartBrowserState {
  /** "Guesses", "All", "Unknown" or a group of the catalogue. */
  readonly group: string
  /** Empty while all categories of the group are shown. */
  readonly category: string
  readonly query: string
  readonly searchStatus: LoadStatus
  /** What was found for the last text; null while nothing is searched for. */
  readonly results: readonly CatalogPart[] | null
}

/** Where the user is among the parts: in a group, in one of its categories, or searching. */
export class PartBrowserBloc extends LoadingHolder<PartBrowserState> {
  readonly #latestSearch = this.createLatestGuard()
  /** Looks for the text as it is by now: a pause in typing may end after the user has gone elsewhere. */
  readonly searchRequested = this.createLoader({
    latest: this.#latestSearch,
    request: async () => {
      const query = this.state.query.trim()
      return query ? this.search(query) : null
    },
    onSuccess: (results) => this.emit({ searchStatus: results ? 'success' : 'initial', results }),
    onStatus: (searchStatus) => this.emit({ searchStatus }),
  })

  constructor(
    private readonly search: (query: string) => Promise<readonly CatalogPart[]>,
    initialLocation: { readonly group: string; readonly category?: string },
    events: AppEventBus,
  ) {
    super(events, { category: '', query: '', searchStatus: 'initial', results: null, ...initialLocation })
  }

  groupSelected(group: string): void {
    this.#latestSearch.invalidate()
    this.emit({ group, category: '', query: '', searchStatus: 'initial', results: null })
  }

  /** An empty one leads back to its group. */
  categorySelected(category: string): void {
    this.emit({ category })
  }

  textChanged(query: string): void {
    this.emit({ query })
  }
}
