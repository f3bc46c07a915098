import type { AppEventBus } from './events'
import type { LoadStatus } from './models/load-status'
import { StateHolder } from './state-holder'

interface LoadedState<Data> {
  /** Of the newest request; what an earlier one brought stays. */
  readonly status: LoadStatus
  readonly data: Data | null
}

/**
 * What a screen shows of the server, `Loaded` draws it. It comes anew in another language and for another user, and a
 * failed load is tried again when the server is back. For lists that grow there is `PagedListBloc`.
 */
export class LoadedBloc<Data> extends StateHolder<LoadedState<Data>> {
  readonly #newestLoad = this.newestLoad((status) => {
    if (status === 'gone') this.emit({ status, data: null })
    // Else it was renewed, and what is there does.
    else if (this.state.status === 'loading') this.emit({ status })
  })

  /** `known`: what the page before knew already, shown until the rest is there. */
  constructor(
    events: AppEventBus,
    private readonly fetch: () => Promise<Data>,
    known: Data | null = null,
  ) {
    super({ status: 'initial', data: known })
    this.onClose(events.on('ConnectionRestored', () => this.state.status === 'error' && void this.renew()))
    this.onClose(events.on('LanguageChanged', () => void this.load()))
    this.onClose(
      events.on('UserChanged', () => {
        // Nothing of the user before may stay.
        this.emit({ data: null })
        void this.load()
      }),
    )
    void this.load()
  }

  async load(): Promise<void> {
    this.emit({ status: 'loading' })
    await this.#fetch()
  }

  /**
   * For whoever comes back to it: somebody may have changed it elsewhere. Nobody has asked for that, so it neither shows
   * nor says that it failed; the next time will do. An error stands until there is an answer.
   */
  async renew(): Promise<void> {
    const { status } = this.state
    if (status === 'success' || status === 'error') await this.#fetch()
  }

  async retry(): Promise<void> {
    if (this.state.status === 'error') await this.load()
  }

  #fetch(): Promise<void> {
    return this.#newestLoad(this.fetch(), (data) => this.emit({ status: 'success', data }))
  }

  /** Shows a change of the user's at once, ahead of the server. */
  change(change: Partial<Data>): void {
    const { data } = this.state
    if (data) this.emit({ data: { ...data, ...change } })
  }
}
