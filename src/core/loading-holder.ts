import { failedStatus, throwUnlessApiError, type WhenOld } from './api/api'
import type { AppEventBus } from './events'
import { StateHolder } from './state-holder'

interface Question<Answer> {
  /** Pass `whenOld` to the request to accept a stale response, which is then replaced by a new one. */
  readonly ask: (whenOld: WhenOld) => Promise<Answer>
  readonly show: (answer: Answer) => void
  /** Shows the status. Data that is already visible stays. */
  readonly tell: (status: 'loading' | 'error' | 'gone') => void
  /** Shared by several loads when each of them replaces the others' result. */
  readonly newest?: () => () => boolean
}

/** `isAsked: false` loads in the background, without showing the loading or error status. */
export type Load = (options?: { readonly isAsked?: boolean }) => Promise<void>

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
   *       ask: () => fetchPile(this.#api),
   *       show: (pile) => this.emit({ status: 'success', pile }),
   *       tell: (status) => this.emit({ status }),
   *     })
   */
  protected loading<Answer>({ ask, show, tell, newest = this.newest() }: Question<Answer>): Load {
    let hasFailed = false
    /** Whether the loading or error status of the newest load is still shown. A background load then replaces it. */
    let isAwaited = () => false
    const whenOld: WhenOld = (isBack) => void isBack.then(() => this.isClosed || void load())
    const begin: Load = async ({ isAsked = true } = {}) => {
      const showsStatus = isAsked || isAwaited()
      const isNewest = newest()
      isAwaited = () => showsStatus && isNewest()
      if (isAsked) {
        hasFailed = false
        tell('loading')
      }
      try {
        const answer = await ask(whenOld)
        if (!isNewest()) return
        hasFailed = false
        isAwaited = () => false
        show(answer)
      } catch (error) {
        const status = failedStatus(error)
        if (isNewest() && (showsStatus || status === 'gone')) {
          hasFailed = status === 'error'
          tell(status)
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
      this.#events.on('ConnectionRestored', () => hasFailed && isAwaited() && void load({ isAsked: false })),
    )
    return load
  }
}
