import { updateAfterChunkError } from '../../platform/app-update'
import { StateHolder } from '../state-holder'
import type { AnyRoute, AnyRouteEntry, Holders, PageTransition } from './route'

/** What history keeps of a page. */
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

/** Loads a page's code ahead of its need. Should that fail, opening the page will say so. */
export async function prefetchRoute(entry: AnyRouteEntry): Promise<void> {
  await loadRoute(entry).catch(() => undefined)
}

/** One page on a tab's stack, from the tap that opens it until it has left the stack. */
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

  /** Loads the page's code and makes its holders. May be called again after it failed. */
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
      // Without its code it is the network's fault; else it is ours, and must be seen.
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

  /** What the browser's history keeps, to build the page anew after a reload. */
  get snapshot(): PageDescriptor {
    return { ...this.descriptor, args: plainValues(this.descriptor.args) }
  }

  #createHolders(route: AnyRoute): void {
    if (this.isClosed) return
    const services = this.services()
    const holders = route.open(services as never, this.descriptor.args as never)
    // A page may also show what lives as long as the app, such as the settings: that stays open.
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
