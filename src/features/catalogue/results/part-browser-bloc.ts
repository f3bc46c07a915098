import type { AppEventBus } from '../../../core/events'
import { LoadingHolder } from '../../../core/loading-holder'
import type { CatalogPart } from '../../../core/models/catalog-part'
import type { LoadStatus } from '../../../core/models/load-status'

interface PartBrowserState {
  /** The selected tab: "Guesses", "All", "Unknown" or a group of the catalogue. */
  readonly group: string
  /** The selected category; empty while all categories of the group are shown. */
  readonly category: string
  readonly query: string
  readonly searchStatus: LoadStatus
  /** Results of the last search; null if the user isn't searching. */
  readonly results: readonly CatalogPart[] | null
}

/** Tracks which group or category of parts the user has opened, and searches for parts. */
export class PartBrowserBloc extends LoadingHolder<PartBrowserState> {
  readonly #latestSearch = this.createLatestGuard()
  /**
   * Called after a pause in typing. If the user has opened a group during the pause, the query is empty and
   * nothing is searched.
   */
  readonly searchRequested = this.createLoader({
    latestGuard: this.#latestSearch,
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

  /** Keeps the search. `category`: empty to show all categories of the group. */
  categorySelected(category: string, group = this.state.group): void {
    this.emit({ group, category })
  }

  textChanged(query: string): void {
    this.emit({ query })
  }
}
