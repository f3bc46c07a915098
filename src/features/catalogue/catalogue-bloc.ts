import { LoadingHolder } from '../../core/loading-holder'
import type { CatalogPart } from '../../core/models/catalog-part'
import type { LoadStatus } from '../../core/models/load-status'
import type { PickServices } from '../../core/services'
import type { Preference } from '../../core/storage/preferences'
import { fetchPartCatalog, fetchPartPreviews, type PartCategory, type PartPreviews } from './api'
import { partsByNumber } from './guesses'

declare module '../../core/services' {
  interface AppServices {
    readonly catalogue: PartCatalogBloc
  }
}

interface PartCatalogState {
  readonly status: LoadStatus
  readonly categories: readonly PartCategory[]
  readonly previews: PartPreviews
  /** Part numbers of the latest selections, newest first. Selecting a listed part again doesn't move it. */
  readonly recent: readonly string[]
}

const maxRecentParts = 3
const recentPartsPreference: Preference<readonly string[]> = {
  key: 'recentParts',
  fallback: [],
  accepts: (stored): stored is readonly string[] =>
    Array.isArray(stored) && stored.every((entry) => typeof entry === 'string'),
}

/** The whole parts catalogue. It is loaded when first needed and stays in memory. */
export class PartCatalogBloc extends LoadingHolder<PartCatalogState> {
  readonly load = this.createLoader({
    request: () => {
      this.#isFresh = true
      const { api } = this.services
      // Previews are optional: without them, each group shows its first parts.
      return Promise.all([fetchPartCatalog(api), fetchPartPreviews(api).catch(() => this.state.previews)])
    },
    onSuccess: ([categories, previews]) => {
      // A newer catalogue may lack parts that the user has selected before.
      const recent = partsByNumber(categories, this.state.recent).map(({ partNumber }) => partNumber)
      this.emit({ status: 'success', categories, previews, recent })
    },
    onStatus: (status) => this.emit({ status }),
  })
  /** Whether the catalogue has the latest counts of the user's bricks. */
  #isFresh = false

  constructor(readonly services: PickServices<'api' | 'events' | 'preferences'>) {
    super(services.events, {
      status: 'initial',
      categories: [],
      previews: {},
      recent: services.preferences.get(recentPartsPreference),
    })
    const { events } = services
    this.onClose(
      events.on('PartsChanged', () => void (this.#isFresh = false)),
      events.on('UserChanged', () => {
        // The next user must not see how many bricks the previous one had.
        this.emit({ categories: [] })
        if (this.state.status !== 'initial') void this.load()
      }),
    )
  }

  /**
   * Called when the user is about to select a part. A stale catalogue can be used while the new one loads.
   */
  loadIfStale(): void {
    const { status } = this.state
    if (status !== 'loading' && !(status === 'success' && this.#isFresh)) void this.load()
  }

  async search(query: string): Promise<readonly CatalogPart[]> {
    return (await fetchPartCatalog(this.services.api, query)).flatMap(({ parts }) => parts)
  }

  partPicked({ partNumber }: CatalogPart): void {
    const { recent } = this.state
    if (recent.includes(partNumber)) return
    const updated = [partNumber, ...recent].slice(0, maxRecentParts)
    this.emit({ recent: updated })
    this.services.preferences.set(recentPartsPreference, updated)
  }
}
