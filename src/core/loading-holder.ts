import { loadStatusOf, throwUnlessApiError, type OnStale } from './api/api'
import type { AppEventBus } from './events'
import { StateHolder } from './state-holder'

interface LoaderOptions<Data> {
  /** Pass `onStale` on to `api.request` if a cached response may be shown until the server responds. */
  readonly request: (onStale: OnStale) => Promise<Data>
  readonly onSuccess: (data: Data) => void
  /** Called with the new status. Data that is already visible should stay, unless the status is `gone`. */
  readonly onStatus: (status: 'loading' | 'error' | 'gone') => void
  /** Loaders that fill the same data share one guard, so that only the newest request counts. */
  readonly latestGuard?: () => () => boolean
}

/** `isUserInitiated: false` loads in the background, without showing the loading or error status. */
type Load = (options?: { readonly isUserInitiated?: boolean }) => Promise<void>

/** Loads data from the server, and retries a failed load when the server is reachable again. */
export abstract class LoadingHolder<State extends object> extends StateHolder<State> {
  readonly #events: AppEventBus

  constructor(events: AppEventBus, initial: State) {
    super(initial)
    this.#events = events
  }

  /**
   * Creates a function that loads the data. If it is called again before it has finished, only the newest
   * response is shown:
   *
   *     readonly load = this.createLoader({
   *       request: () => fetchPile(this.#api),
   *       onSuccess: (pile) => this.emit({ status: 'success', pile }),
   *       onStatus: (status) => this.emit({ status }),
   *     })
   */
  protected createLoader<Data>({
    request,
    onSuccess,
    onStatus,
    latestGuard = this.createLatestGuard(),
  }: LoaderOptions<Data>): Load {
    let needsRetry = () => false
    /**
     * Whether the loading or error status is still visible. If so, even a background load has to replace it.
     */
    let isStatusShown = () => false
    const onStale: OnStale = (reconnected) => void reconnected.then(() => this.isClosed || void load())
    const loadOnce: Load = async ({ isUserInitiated = true } = {}) => {
      const showsStatus = isUserInitiated || isStatusShown()
      const isLatest = latestGuard()
      isStatusShown = () => showsStatus && isLatest()
      needsRetry = () => false
      if (isUserInitiated) onStatus('loading')
      try {
        const data = await request(onStale)
        if (!isLatest()) return
        isStatusShown = () => false
        onSuccess(data)
      } catch (error) {
        const status = loadStatusOf(error)
        if (isLatest()) {
          if (status === 'error') needsRetry = isLatest
          if (showsStatus || status === 'gone') onStatus(status)
        }
        throwUnlessApiError(error)
      }
    }
    let latestLoad = Promise.resolve()
    // If another load starts before this one has finished, the returned promise waits for both.
    const load: Load = (options) => {
      const thisLoad: Promise<void> = loadOnce(options).then(() =>
        thisLoad === latestLoad ? undefined : latestLoad.catch(() => {}),
      )
      return (latestLoad = thisLoad)
    }
    this.onClose(
      this.#events.on('ConnectionRestored', () => needsRetry() && void load({ isUserInitiated: false })),
    )
    return load
  }
}
