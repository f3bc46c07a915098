import type { AppEventBus } from './events'
import { LoadingHolder } from './loading-holder'
import type { LoadStatus } from './models/load-status'

interface LoadedState<Data> {
  /** Status of the latest request. After an error, the data of an earlier request stays. */
  readonly status: LoadStatus
  readonly data: Data | null
}

/**
 * Data that a screen loads from the server; the component `Loaded` renders it. Reloads when the language or
 * the user changes, and retries a failed load when the server is reachable again. For paginated lists, use
 * `PagedListBloc`.
 */
export class LoadedBloc<Data> extends LoadingHolder<LoadedState<Data>> {
  readonly load = this.createLoader({
    request: () => this.fetch(),
    onSuccess: (data) => this.emit({ status: 'success', data }),
    onStatus: (status) => this.emit(status === 'gone' ? { status, data: null } : { status }),
  })

  /** `initialData`: data from the previous page, shown until the first load has finished. */
  constructor(
    events: AppEventBus,
    private readonly fetch: () => Promise<Data>,
    initialData: Data | null = null,
  ) {
    super(events, { status: 'initial', data: initialData })
    this.onClose(events.on('LanguageChanged', () => void this.load()))
    this.onClose(
      events.on('UserChanged', () => {
        // Data of the previous user must not stay visible.
        this.emit({ data: null })
        void this.load()
      }),
    )
    void this.load()
  }

  /** Reloads in the background. For pages that the user returns to: the data may have changed elsewhere. */
  async revalidate(): Promise<void> {
    const { status } = this.state
    if (status === 'success' || status === 'error') await this.load({ isUserInitiated: false })
  }

  async retry(): Promise<void> {
    if (this.state.status === 'error') await this.load()
  }

  /** Shows a change by the user immediately, before the server has confirmed it. */
  updateData(change: Partial<Data>): void {
    const { data } = this.state
    if (data) this.emit({ data: { ...data, ...change } })
  }
}
