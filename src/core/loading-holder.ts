import { loadStatusOf, throwUnlessApiError, type OnStale } from './api/api'
import type { AppEventBus } from './events'
import { StateHolder } from './state-holder'

interface LoaderOptions<Data> {
  /** Pass `onStale` to the request to accept a stale response, which is then replaced by a new one. */
  readonly request: (onStale: OnStale) => Promise<Data>
  readonly onSuccess: (data: Data) => void
  /** Shows the status. Data that is already visible stays. */
  readonly onStatus: (status: 'loading' | 'error' | 'gone') => void
  /** Shared by several loads when each of them replaces the others' result. */
  readonly latest?: () => () => boolean
}

/** `isUserInitiated: false` loads in the background, without showing the loading or error status. */
export type Load = (options?: { readonly isUserInitiated?: boolean }) => Promise<void>

/** State loaded from the server. A failed load is retried as soon as the server is back. */
export abstract class LoadingHolder<State extends object> extends StateHolder<State> {
  readonly #events: AppEventBus

  constructor(events: AppEventBus, initial: State) {
    super(initial)
    this.#events = events
  }

  /**
   * Creates a load function that shows only the newest response:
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
    latest = this.createLatestGuard(),
  }: LoaderOptions<Data>): Load {
    let hasFailed = false
    /** Whether the loading or error status of the newest load is still shown. A background load then replaces it. */
    let isStatusShown = () => false
    const onStale: OnStale = (reconnected) => void reconnected.then(() => this.isClosed || void load())
    const loadOnce: Load = async ({ isUserInitiated = true } = {}) => {
      const showsStatus = isUserInitiated || isStatusShown()
      const isNewest = latest()
      isStatusShown = () => showsStatus && isNewest()
      if (isUserInitiated) {
        hasFailed = false
        onStatus('loading')
      }
      try {
        const data = await request(onStale)
        if (!isNewest()) return
        hasFailed = false
        isStatusShown = () => false
        onSuccess(data)
      } catch (error) {
        const status = loadStatusOf(error)
        if (isNewest() && (showsStatus || status === 'gone')) {
          hasFailed = status === 'error'
          onStatus(status)
        }
        throwUnlessApiError(error)
      }
    }
    let latestLoad = Promise.resolve()
    // An outdated call waits for the newest one, whose response is shown, but ignores its errors.
    const load: Load = (options) => {
      const thisLoad: Promise<void> = loadOnce(options).then(() =>
        thisLoad === latestLoad ? undefined : latestLoad.catch(() => {}),
      )
      return (latestLoad = thisLoad)
    }
    this.onClose(
      this.#events.on(
        'ConnectionRestored',
        () => hasFailed && isStatusShown() && void load({ isUserInitiated: false }),
      ),
    )
    return load
  }
}
