import { loadStatusOf, throwUnlessApiError, type OnStale } from './api/api'
import type { AppEventBus } from './events'
import { StateHolder } from './state-holder'

interface LoaderOptions<Answer> {
  /** Pass `onStale` to the request to accept a stale response, which is then replaced by a new one. */
  readonly request: (onStale: OnStale) => Promise<Answer>
  readonly onSuccess: (answer: Answer) => void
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
   *     readonly load = this.loading({
   *       request: () => fetchPile(this.#api),
   *       onSuccess: (pile) => this.emit({ status: 'success', pile }),
   *       onStatus: (status) => this.emit({ status }),
   *     })
   */
  protected createLoader<Answer>({
    request,
    onSuccess,
    onStatus,
    latest = this.createLatestGuard(),
  }: LoaderOptions<Answer>): Load {
    let hasFailed = false
    /** Whether the loading or error status of the newest load is still shown. A background load then replaces it. */
    let isAwaited = () => false
    const onStale: OnStale = (reconnected) => void reconnected.then(() => this.isClosed || void load())
    const begin: Load = async ({ isUserInitiated = true } = {}) => {
      const showsStatus = isUserInitiated || isAwaited()
      const isNewest = latest()
      isAwaited = () => showsStatus && isNewest()
      if (isUserInitiated) {
        hasFailed = false
        onStatus('loading')
      }
      try {
        const answer = await request(onStale)
        if (!isNewest()) return
        hasFailed = false
        isAwaited = () => false
        onSuccess(answer)
      } catch (error) {
        const status = loadStatusOf(error)
        if (isNewest() && (showsStatus || status === 'gone')) {
          hasFailed = status === 'error'
          onStatus(status)
        }
        throwUnlessApiError(error)
      }
    }
    let last = Promise.resolve()
    // An outdated call waits for the newest one, whose response is shown, but ignores its errors.
    const load: Load = (options) => {
      const loaded: Promise<void> = begin(options).then(() =>
        loaded === last ? undefined : last.catch(() => {}),
      )
      return (last = loaded)
    }
    this.onClose(
      this.#events.on(
        'ConnectionRestored',
        () => hasFailed && isAwaited() && void load({ isUserInitiated: false }),
      ),
    )
    return load
  }
}
