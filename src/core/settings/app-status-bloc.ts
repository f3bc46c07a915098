import { onNetworkChange } from '../../platform/connection'
import type { ApiClient } from '../api/client'
import type { Use } from '../services'
import { onChange, StateHolder } from '../state-holder'
import { GetStavlinBlockStatus } from './operations.generated'

declare module '../events' {
  interface AppEvents {
    /** The server was away and is back: try again what failed meanwhile. */
    ConnectionRestored: object
  }
}

interface ClientBlockInfo {
  readonly imageUrl?: string
  readonly title?: string
  readonly message?: string
  /** A newer version lifts the block. */
  readonly update: boolean
}

export interface AppStatusState {
  /** `error`: the server can't be reached. */
  readonly connection: 'success' | 'error'
  readonly visibility: 'foreground' | 'background'
  /** Set while the server no longer wants to hear from this version. */
  readonly blockInfo: ClientBlockInfo | null
}

export interface AppStatusServices extends Use<'config' | 'events'> {
  readonly api: Pick<ApiClient, 'request' | 'onReached'>
}

const usualPause = 180_000
/** A request may fail by chance; only a second failure, found soon after, says that the server is away. */
const pauseAfterFirstFailure = 500
const pauseWhileAway = 5_000

/** Whether the server is there, and whether it still wants to hear from this version of the app. */
export class AppStatusBloc extends StateHolder<AppStatusState> {
  readonly #services: AppStatusServices
  #failures = 0
  #retry: ReturnType<typeof setTimeout> | undefined

  constructor(services: AppStatusServices) {
    super({ connection: 'success', visibility: 'foreground', blockInfo: null })
    this.#services = services
    services.api.onReached = (reached) => this.#serverReached(reached)
    this.onClose(() => clearTimeout(this.#retry))
  }

  /** Checks now, then every few minutes, and more often while the server is away. */
  watchConnectivity(): void {
    const timer = setInterval(() => {
      if (this.state.visibility === 'foreground') void this.checkClientVersion()
    }, usualPause)
    this.onClose(() => clearInterval(timer))
    this.onClose(onNetworkChange(() => void this.checkClientVersion()))
    void this.checkClientVersion()
  }

  appVisibilityChanged(visibility: AppStatusState['visibility']): void {
    const returned = visibility === 'foreground' && this.state.visibility === 'background'
    this.emit({ visibility })
    if (returned) void this.checkClientVersion()
    else if (visibility === 'background') clearTimeout(this.#retry)
  }

  /** Reacts when the user leaves the app, even if only for a while. Gives the function that ends it. */
  onPutAway(react: () => void): () => void {
    return onChange(
      this,
      ({ visibility }) => visibility === 'background',
      (isAway) => isAway && react(),
    )
  }

  /** The same for when they are back. */
  onReturned(react: () => void): () => void {
    return onChange(
      this,
      ({ visibility }) => visibility === 'foreground',
      (isBack) => isBack && react(),
    )
  }

  async checkClientVersion(): Promise<void> {
    const { api, config } = this.#services
    const variables = { clientVersion: config.version, buildNumber: parseInt(config.buildNumber, 10) || 0 }
    // A check that fails blocks nobody.
    const answer = await api.request(GetStavlinBlockStatus, variables, { timeout: 5_000 }).catch(() => null)
    const block = answer?.check_client_version
    this.emit({
      blockInfo: block
        ? {
            imageUrl: block.image_url ?? undefined,
            title: block.title ?? undefined,
            message: block.message ?? undefined,
            update: block.block_type === 'UPDATE',
          }
        : null,
    })
  }

  #serverReached(reached: boolean): void {
    if (this.isClosed || this.state.visibility === 'background') return
    this.#failures = reached ? 0 : this.#failures + 1
    const wasAway = this.state.connection === 'error'
    if (reached) this.emit({ connection: 'success' })
    else if (this.#failures > 1) this.emit({ connection: 'error' })
    if (reached && wasAway) this.#services.events.send('ConnectionRestored', {})

    clearTimeout(this.#retry)
    if (reached) return
    const pause = this.#failures > 1 ? pauseWhileAway : pauseAfterFirstFailure
    this.#retry = setTimeout(() => void this.checkClientVersion(), pause)
  }
}
