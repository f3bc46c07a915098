import { throwUnlessApiError } from './api/api'
import type { AppEventBus } from './events'
import { StateHolder } from './state-holder'
import { wait } from './wait'

export interface ListPage<Item> {
  readonly items: readonly Item[]
  /** Length of the whole list, not of this page. */
  readonly totalCount: number
  readonly hasNextPage: boolean
  readonly nextPageKey: string
}

interface PagedListState<Item> {
  readonly items: readonly Item[]
  /** Length of the whole list; 0 until the first page has arrived. */
  readonly totalCount: number
  readonly hasNextPage: boolean
  /** Status of the latest request. `page` tells which page it was for. */
  readonly status: 'initial' | 'loading' | 'success' | 'error'
  readonly page: 'first' | 'next'
}

type Change<Item> = (items: readonly Item[]) => readonly Item[]

interface PagedListSource<Item> {
  readonly load: (key: string) => Promise<ListPage<Item>>
  /** Detects duplicates: if the list shifts between two requests, the server sends an item twice. */
  readonly idOf: (item: Item) => string
  readonly firstKey?: string
  /**
   * If given, the list reloads when the language or the user changes, and retries a failed request when the
   * server is reachable again.
   */
  readonly events?: AppEventBus
}

/** A paginated list in a GraphQL response. */
interface Connection<Edge> {
  readonly totalCount?: number | null
  readonly pageInfo: { readonly hasNextPage?: boolean | null; readonly endCursor?: string | null }
  readonly edges?: readonly (Edge | null)[] | null
}

export function toListPage<Edge, Item>(
  connection: Connection<Edge> | null | undefined,
  toItem: (edge: Edge) => Item,
): ListPage<Item> {
  return {
    items: (connection?.edges ?? []).flatMap((edge) => (edge ? [toItem(edge)] : [])),
    totalCount: connection?.totalCount ?? 0,
    hasNextPage: connection?.pageInfo.hasNextPage ?? false,
    nextPageKey: connection?.pageInfo.endCursor ?? '',
  }
}

/**
 * A list that is loaded page by page; the component `PagedList` renders it. After a failed request the items
 * stay, and `retry` sends it again.
 */
export class PagedListBloc<Item> extends StateHolder<PagedListState<Item>> {
  readonly idOf: (item: Item) => string
  readonly #load: PagedListSource<Item>['load']
  readonly #firstKey: string
  readonly #latestRequest = this.createLatestGuard()
  #nextKey: string
  /** Changes made while a page is loading, which are applied to that page too. Null while none is loading. */
  #changesWhileLoading: Change<Item>[] | null = null

  constructor({ load, idOf, firstKey = '', events }: PagedListSource<Item>) {
    super({ items: [], totalCount: 0, hasNextPage: true, status: 'initial', page: 'first' })
    this.#load = load
    this.idOf = idOf
    this.#firstKey = this.#nextKey = firstKey
    if (!events) return
    this.onClose(events.on('ConnectionRestored', () => void this.retry({ isUserInitiated: false })))
    this.onClose(events.on('LanguageChanged', () => this.#hasStarted && void this.refreshInPlace()))
    this.onClose(events.on('UserChanged', () => this.#hasStarted && void this.restart()))
  }

  get #hasStarted(): boolean {
    return this.state.status !== 'initial'
  }

  /** Does nothing while a page is loading, after an error, and at the end of the list. */
  async loadMore(): Promise<void> {
    const { status, hasNextPage } = this.state
    if (status === 'initial') await this.#loadPage('first')
    else if (status === 'success' && hasNextPage) await this.#loadPage('next')
  }

  /** `isUserInitiated: false` retries in the background: the error status stays until there is a response. */
  async retry({ isUserInitiated = true } = {}): Promise<void> {
    const { status, page, items } = this.state
    if (status === 'error')
      await this.#loadPage(page, { minCount: page === 'first' ? items.length : 0, isUserInitiated })
  }

  /** Reloads the list from the top. The present items stay until the response arrives. */
  async refresh(): Promise<void> {
    await this.#loadPage('first')
  }

  /** Like `refresh`, but loads as many items as there are now, so that the scroll position can be kept. */
  async refreshInPlace(): Promise<void> {
    await this.#loadPage('first', { minCount: this.state.items.length })
  }

  /** Reloads in the background. For pages that the user returns to: the list may have changed elsewhere. */
  async revalidate(): Promise<void> {
    const { status, items } = this.state
    if (status === 'success')
      await this.#loadPage('first', { minCount: items.length, isUserInitiated: false })
    else await this.retry({ isUserInitiated: false })
  }

  /**
   * Empties the list and loads it again, for a new search or filter. `debounceMs`: delay before the request
   * is sent. Another call during this delay replaces the request.
   */
  async restart(debounceMs = 0): Promise<void> {
    this.emit({ items: [], totalCount: 0, hasNextPage: true })
    await this.#loadPage('first', { debounceMs })
  }

  /** Empties the list without loading another, as when the user clears a search. */
  clear(): void {
    this.#latestRequest.invalidate()
    this.emit({ items: [], totalCount: 0, hasNextPage: true, status: 'initial', page: 'first' })
  }

  /** Updates or removes items that the user has changed elsewhere. */
  changeItems(change: Change<Item>): void {
    const { items, totalCount } = this.state
    this.#changesWhileLoading?.push(change)
    const changed = change(items)
    this.emit({ items: changed, totalCount: Math.max(0, totalCount + changed.length - items.length) })
  }

  async #loadPage(
    page: 'first' | 'next',
    { debounceMs = 0, minCount = 0, isUserInitiated = true } = {},
  ): Promise<void> {
    const isLatest = this.#latestRequest()
    if (isUserInitiated) this.emit({ status: 'loading', page })
    if (debounceMs > 0) await wait(debounceMs)
    if (!isLatest()) return

    const changes: Change<Item>[] = (this.#changesWhileLoading = [])
    let key = page === 'first' ? this.#firstKey : this.#nextKey
    let loaded: readonly Item[] = []
    let hasNextPage = true
    let totalCount = 0
    try {
      do {
        const response = await this.#load(key)
        if (!isLatest()) return
        loaded = this.#appendNew(loaded, response.items)
        totalCount = response.totalCount
        // If the next page had the same key, loading would never end.
        hasNextPage = response.hasNextPage && response.nextPageKey !== key
        key = response.nextPageKey
      } while (hasNextPage && loaded.length < minCount)
      this.#nextKey = key
      const changed = changes.reduce((items, change) => change(items), loaded)
      this.emit({
        items: this.#appendNew(page === 'next' ? this.state.items : [], changed),
        totalCount: totalCount + changed.length - loaded.length,
        hasNextPage,
        status: 'success',
        page,
      })
    } catch (error) {
      if (isLatest() && isUserInitiated) this.emit({ status: 'error' })
      throwUnlessApiError(error)
    } finally {
      if (this.#changesWhileLoading === changes) this.#changesWhileLoading = null
    }
  }

  #appendNew(items: readonly Item[], more: readonly Item[]): readonly Item[] {
    const ids = new Set(items.map(this.idOf))
    return [...items, ...more.filter((item) => !ids.has(this.idOf(item)) && ids.add(this.idOf(item)))]
  }
}
