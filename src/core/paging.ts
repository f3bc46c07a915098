import { throwUnlessApiError } from './api/api'
import type { AppEventBus } from './events'
import { StateHolder } from './state-holder'
import { wait } from './wait'

/** One page of a server's list. */
export interface ListPage<Item> {
  readonly items: readonly Item[]
  /** Of the whole list. */
  readonly totalCount: number
  readonly hasNextPage: boolean
  readonly nextPageKey: string
}

interface PagedListState<Item> {
  readonly items: readonly Item[]
  /** Of the whole list; 0 until the first page is there. */
  readonly totalCount: number
  readonly hasNextPage: boolean
  /** Of the newest request, which was for the `first` page or for the `next` one. */
  readonly status: 'initial' | 'loading' | 'success' | 'error'
  readonly page: 'first' | 'next'
}

type Change<Item> = (items: readonly Item[]) => readonly Item[]

interface PagedListSource<Item> {
  /** Gives the page at a key, or throws. */
  readonly load: (key: string) => Promise<ListPage<Item>>
  /** Tells items apart: one that the server sends again, because the list has moved meanwhile, is left out. */
  readonly idOf: (item: Item) => string
  readonly firstKey?: string
  /** Given these, the list tries again when the server is back, and comes anew for another language or user. */
  readonly events?: AppEventBus
}

/** A page as the server gives it. */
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
 * A server's list that grows page by page. `PagedList` draws it and asks for more. An answer from before the last
 * refresh or restart changes nothing; a failure keeps what is there, and `retry` asks again for what is missing.
 */
export class PagedListBloc<Item> extends StateHolder<PagedListState<Item>> {
  readonly idOf: (item: Item) => string
  readonly #load: PagedListSource<Item>['load']
  readonly #firstKey: string
  readonly #request = this.newest()
  #nextKey: string
  /** Made while a page is on its way, which may not know of them yet. */
  #newChanges: Change<Item>[] = []

  constructor({ load, idOf, firstKey = '', events }: PagedListSource<Item>) {
    super({ items: [], totalCount: 0, hasNextPage: true, status: 'initial', page: 'first' })
    this.#load = load
    this.idOf = idOf
    this.#firstKey = this.#nextKey = firstKey
    if (!events) return
    this.onClose(events.on('ConnectionRestored', () => void this.retry({ isAsked: false })))
    this.onClose(events.on('LanguageChanged', () => this.#isAsked && void this.refreshInPlace()))
    this.onClose(events.on('UserChanged', () => this.#isAsked && void this.restart()))
  }

  get #isAsked(): boolean {
    return this.state.status !== 'initial'
  }

  /** Does nothing while a page is on its way, after a failure, and at the list's end. */
  async loadMore(): Promise<void> {
    const { status, hasNextPage } = this.state
    if (status === 'initial') await this.#loadPage('first')
    else if (status === 'success' && hasNextPage) await this.#loadPage('next')
  }

  /** When nobody has asked for it, an error stands until there is an answer. */
  async retry({ isAsked = true } = {}): Promise<void> {
    const { status, page, items } = this.state
    if (status === 'error')
      await this.#loadPage(page, { least: page === 'first' ? items.length : 0, isAsked })
  }

  /** Loads the list anew, from its top; what is there stays until then. */
  async refresh(): Promise<void> {
    await this.#loadPage('first')
  }

  /** The same for who may be far down in it: as many items come as there are now, and the place is kept. */
  async refreshInPlace(): Promise<void> {
    await this.#loadPage('first', { least: this.state.items.length })
  }

  /** The same for whoever comes back to it. Nobody has asked for it, so it neither shows nor says that it failed. */
  async renew(): Promise<void> {
    const { status, items } = this.state
    if (status === 'success') await this.#loadPage('first', { least: items.length, isAsked: false })
    else await this.retry({ isAsked: false })
  }

  /**
   * Empties the list at once and loads another: for a new search or filter. While restarts follow each other faster
   * than `quiet` milliseconds, only the last one asks the server.
   */
  async restart(quiet = 0): Promise<void> {
    this.emit({ items: [], totalCount: 0, hasNextPage: true })
    await this.#loadPage('first', { quiet })
  }

  /** Empties the list without asking for another, as for a cleared search. */
  clear(): void {
    this.#request.drop()
    this.emit({ items: [], totalCount: 0, hasNextPage: true, status: 'initial', page: 'first' })
  }

  /** Changes or removes items that are there, when the user did so elsewhere. */
  changeItems(change: Change<Item>): void {
    const { items, totalCount } = this.state
    this.#newChanges.push(change)
    const changed = change(items)
    this.emit({ items: changed, totalCount: Math.max(0, totalCount + changed.length - items.length) })
  }

  async #loadPage(page: 'first' | 'next', { quiet = 0, least = 0, isAsked = true } = {}): Promise<void> {
    const isNewest = this.#request()
    if (isAsked) this.emit({ status: 'loading', page })
    if (quiet > 0) await wait(quiet)
    if (!isNewest()) return

    const changes: Change<Item>[] = (this.#newChanges = [])
    let key = page === 'first' ? this.#firstKey : this.#nextKey
    let found: readonly Item[] = []
    let hasNextPage = true
    let totalCount = 0
    try {
      do {
        const answer = await this.#load(key)
        if (!isNewest()) return
        found = this.#withoutRepeated(found, answer.items)
        totalCount = answer.totalCount
        // A key that leads back to the same page would load it for ever.
        hasNextPage = answer.hasNextPage && answer.nextPageKey !== key
        key = answer.nextPageKey
      } while (hasNextPage && found.length < least)
      this.#nextKey = key
      const more = changes.reduce((changed, change) => change(changed), found)
      this.emit({
        items: this.#withoutRepeated(page === 'next' ? this.state.items : [], more),
        totalCount: totalCount + more.length - found.length,
        hasNextPage,
        status: 'success',
        page,
      })
    } catch (error) {
      if (isNewest() && isAsked) this.emit({ status: 'error' })
      throwUnlessApiError(error)
    }
  }

  #withoutRepeated(before: readonly Item[], more: readonly Item[]): readonly Item[] {
    const known = new Set(before.map(this.idOf))
    return [...before, ...more.filter((item) => !known.has(this.idOf(item)) && known.add(this.idOf(item)))]
  }
}
