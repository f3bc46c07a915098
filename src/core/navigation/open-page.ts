import { updateAfterChunkError } from '../../platform/app-update'
import { StateHolder } from '../state-holder'
import type { AnyRoute, AnyRouteEntry, Holders, PageTransition } from './route'

/** Plain data about a page, which the browser's history can store. */
export interface PageDescriptor {
  readonly id: string
  readonly name: string
  readonly args: object
}

export interface OpenPageState {
  readonly status: 'initial' | 'loading' | 'success' | 'error'
  readonly view?: AnyRoute['page']
  readonly holders?: Holders
}

const routeCache = new WeakMap<AnyRouteEntry, AnyRoute>()

async function loadRoute(entry: AnyRouteEntry): Promise<AnyRoute> {
  const route = routeCache.get(entry) ?? (await entry.load())
  routeCache.set(entry, route)
  return route
}

/** Loads a page's code in advance. If this fails, opening the page will report the error. */
export async function prefetchRoute(entry: AnyRouteEntry): Promise<void> {
  await loadRoute(entry).catch(() => undefined)
}

/** A page on the stack of a tab, from the tap that opens it until it is closed. */
export class OpenPage extends StateHolder<OpenPageState> {
  readonly transition: PageTransition
  readonly background?: string
  readonly result: Promise<unknown>
  #resolveResult!: (result: unknown) => void

  constructor(
    readonly descriptor: PageDescriptor,
    private readonly entry: AnyRouteEntry,
    private readonly services: () => unknown,
  ) {
    super({ status: 'initial' })
    this.transition = entry.transition ?? 'slide'
    this.background = entry.background
    this.result = new Promise((resolve) => (this.#resolveResult = resolve))
  }

  /** Loads the page's code and creates its state holders. After an error, this can be called again. */
  async load(): Promise<void> {
    if (this.state.status === 'loading' || this.state.status === 'success') return
    let route = routeCache.get(this.entry)
    try {
      if (!route) {
        this.emit({ status: 'loading' })
        route = await loadRoute(this.entry)
      }
      this.#createHolders(route)
    } catch (error) {
      if (!route && (await updateAfterChunkError())) return
      console.error('The page could not be opened:', this.descriptor.name, error)
      this.emit({ status: 'error' })
      // If the code was loaded, the error is a bug. An unhandled rejection reports it to the server.
      if (route) void Promise.reject(error)
    }
  }

  prefetch(): void {
    void prefetchRoute(this.entry)
  }

  closeWith(result: unknown): void {
    this.close()
    this.#resolveResult(result)
  }

  /** Plain data from which the page can be opened again after a reload. */
  get snapshot(): PageDescriptor {
    return { ...this.descriptor, args: plainValues(this.descriptor.args) }
  }

  #createHolders(route: AnyRoute): void {
    if (this.isClosed) return
    const services = this.services()
    const holders = route.open(services as never, this.descriptor.args as never)
    // Pages may show app-wide services, such as the settings, which must not be closed with the page.
    const appServices = new Set(Object.values(services ?? {}))
    for (const holder of Object.values(holders))
      if (!appServices.has(holder)) this.onClose(() => holder.close())
    this.emit({ status: 'success', view: route.page, holders })
  }
}

function plainValues(args: object): object {
  const plain = ['string', 'number', 'boolean']
  return Object.fromEntries(Object.entries(args).filter(([, value]) => plain.includes(typeof value)))
}
