import type { AppEventBus } from './events'
import { LoadingHolder } from './loading-holder'
import type { LoadStatus } from './models/load-status'

interface LoadedState<Data> {
  /** Of the newest request; what an earlier one brought stays. */
  readonly status: LoadStatus
  readonly data: Data | null
}

/**
 * What a screen shows of the server, `Loaded` draws it. It comes anew in another language and for another user, and a
 * failed load is tried again when the server is back. For lists that grow there is `PagedListBloc`.
 */
export class LoadedBloc<Data> extends LoadingHolder<LoadedState<Data>> {
  readonly load = this.loading({
    ask: () => this.fetch(),
    show: (data) => this.emit({ status: 'success', data }),
    tell: (status) => this.emit(status === 'gone' ? { status, data: null } : { status }),
  })

  /** `known`: what the page before knew already, shown until the rest is there. */
  constructor(
    events: AppEventBus,
    private readonly fetch: () => Promise<Data>,
    known: Data | null = null,
  ) {
    super(events, { status: 'initial', data: known })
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

  /** For whoever comes back to it: somebody may have changed it elsewhere. */
  async renew(): Promise<void> {
    const { status } = this.state
    if (status === 'success' || status === 'error') await this.load({ isAsked: false })
  }

  async retry(): Promise<void> {
    if (this.state.status === 'error') await this.load()
  }

  /** Shows a change of the user's at once, ahead of the server. */
  change(change: Partial<Data>): void {
    const { data } = this.state
    if (data) this.emit({ data: { ...data, ...change } })
  }
}
