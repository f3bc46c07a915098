import { throwUnlessApiError } from '../../../core/api/api'
import type { AppEventBus } from '../../../core/events'
import type { CatalogPart } from '../../../core/models/catalog-part'
import type { LoadStatus } from '../../../core/models/load-status'
import { StateHolder } from '../../../core/state-holder'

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
export class PartBrowserBloc extends StateHolder<PartBrowserState> {
  readonly #newestSearch = this.newest()

  constructor(
    private readonly find: (query: string) => Promise<readonly CatalogPart[]>,
    place: { readonly group: string; readonly category?: string },
    events: AppEventBus,
  ) {
    super({ category: '', query: '', searchStatus: 'initial', results: null, ...place })
    this.onClose(
      events.on('ConnectionRestored', () => this.state.searchStatus === 'error' && void this.#search()),
    )
  }

  groupSelected(group: string): void {
    this.#newestSearch()
    this.emit({ group, category: '', query: '', searchStatus: 'initial', results: null })
  }

  /** An empty one leads back to its group. */
  categorySelected(category: string): void {
    this.emit({ category })
  }

  textChanged(query: string): void {
    this.emit({ query })
  }

  /** Looks for the text as it is by now: a pause in typing may end after the user has gone elsewhere. */
  async searchRequested(): Promise<void> {
    this.emit({ searchStatus: 'loading' })
    await this.#search()
  }

  async #search(): Promise<void> {
    const isNewest = this.#newestSearch()
    const wanted = this.state.query.trim()
    if (!wanted) return this.emit({ searchStatus: 'initial', results: null })
    try {
      const results = await this.find(wanted)
      if (isNewest()) this.emit({ searchStatus: 'success', results })
    } catch (error) {
      if (isNewest()) this.emit({ searchStatus: 'error' })
      throwUnlessApiError(error)
    }
  }
}
