import { failedStatus, throwUnlessApiError, type WhenOld } from './api/api'
import type { AppEventBus } from './events'
import { StateHolder } from './state-holder'

interface Question<Answer> {
  /** `whenOld` may go along with the request: an old answer is followed by the new. */
  readonly ask: (whenOld: WhenOld) => Promise<Answer>
  readonly show: (answer: Answer) => void
  /** How it goes. What was there stays. */
  readonly tell: (status: 'loading' | 'error' | 'gone') => void
  /** Given when something else may take the place of the answer. */
  readonly newest?: () => () => boolean
}

/** What nobody `isAsked` for neither shows nor says that it failed: the next time will do. */
export type Load = (options?: { readonly isAsked?: boolean }) => Promise<void>

/** A state that comes from the server. What failed is tried again when that is back, and until then the error stands. */
export abstract class LoadingHolder<State extends object> extends StateHolder<State> {
  readonly #events: AppEventBus

  constructor(events: AppEventBus, initial: State) {
    super(initial)
    this.#events = events
  }

  /**
   * Of several answers only the newest is shown:
   *
   *     readonly load = this.loading({
   *       ask: () => fetchPile(this.#api),
   *       show: (pile) => this.emit({ status: 'success', pile }),
   *       tell: (status) => this.emit({ status }),
   *     })
   */
  protected loading<Answer>({ ask, show, tell, newest = this.newest() }: Question<Answer>): Load {
    let hasFailed = false
    const whenOld: WhenOld = (isBack) => void isBack.then(() => this.isClosed || void load())
    const begin: Load = async ({ isAsked = true } = {}) => {
      const isNewest = newest()
      if (isAsked) {
        hasFailed = false
        tell('loading')
      }
      try {
        const answer = await ask(whenOld)
        if (!isNewest()) return
        hasFailed = false
        show(answer)
      } catch (error) {
        const status = failedStatus(error)
        if (isNewest() && (isAsked || status === 'gone')) {
          hasFailed = status === 'error'
          tell(status)
        }
        throwUnlessApiError(error)
      }
    }
    let last = Promise.resolve()
    // Whoever is overtaken waits for the newest answer, as only that one is shown. Its faults are not theirs.
    const load: Load = (options) => {
      const loaded: Promise<void> = begin(options).then(() =>
        loaded === last ? undefined : last.catch(() => {}),
      )
      return (last = loaded)
    }
    this.onClose(this.#events.on('ConnectionRestored', () => hasFailed && void load({ isAsked: false })))
    return load
  }
}
