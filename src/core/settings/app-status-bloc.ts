import { onNetworkChange } from '../../platform/connection'
import { updateWhenIdle } from '../../platform/app-update'
import { type ApiError, isServerReached } from '../api/api'
import type { ApiClient } from '../api/client'
import type { PickServices } from '../services'
import { onChange, StateHolder } from '../state-holder'
import { GetStavlinBlockStatus } from './operations.generated'

declare module '../events' {
  interface AppEvents {
    /** Try again what has failed: the server is back, or the user looks at another page, or at the same one anew. */
    ConnectionRestored: object
  }
}

interface ClientBlockInfo {
  readonly imageUrl?: string
  readonly title?: string
  readonly message?: string
  /** A newer version lifts the block. */
  readonly isLiftedByUpdate: boolean
}

interface AppStatusState {
  /** `error`: the server can't be reached. */
  readonly connection: 'success' | 'error'
  readonly visibility: 'foreground' | 'background'
  /** Set while the server no longer wants to hear from this version. */
  readonly blockInfo: ClientBlockInfo | null
}

interface AppStatusServices extends PickServices<'config' | 'events'> {
  readonly api: Pick<ApiClient, 'request' | 'onRequestEnded'>
}

const pollIntervalMs = 180_000
/** A request may fail by chance; only a second failure, found soon after, says that the server is away. */
const firstRetryDelayMs = 500
/** Then it is looked for ever more seldom. */
const maxRetryDelayMs = 5_000
/**
 * In milliseconds, from the server's answer to the event that has everything tried again: what failed last may not know
 * of it yet. It grows as long as something that is asked right after that is lost again.
 */
const reconnectDelayMs = { first: 500, max: 60_000 }
const retryWindowMs = 3_000

/** Whether the server is there, and whether it still wants to hear from this version of the app. */
export class AppStatusBloc extends StateHolder<AppStatusState> {
  #failureCount = 0
  /** How often it has been looked for since it was there. */
  #checkCount = 0
  #checkTimer: ReturnType<typeof setTimeout> | undefined
  /** Since everything was last tried again, something got lost on the way, or was refused. */
  #unresolvedFailure: 'lost' | 'refused' | null = null
  #reconnectTimer: ReturnType<typeof setTimeout> | undefined
  #announcedAt = 0
  /** What was lost last had just been tried again. */
  #hasRetryFailed = false
  #reconnectDelayMs = reconnectDelayMs.first

  constructor(private readonly services: AppStatusServices) {
    super({ connection: 'success', visibility: 'foreground', blockInfo: null })
    services.api.onRequestEnded = (error, sentAt) => this.#onRequestEnded(error, sentAt)
    this.onClose(() => clearTimeout(this.#checkTimer))
    this.onClose(() => clearTimeout(this.#reconnectTimer))
  }

  /** Checks now, then every few minutes, and more often while the server is away. */
  watchConnectivity(): void {
    const timer = setInterval(() => {
      if (this.state.visibility === 'foreground') void this.checkClientVersion()
    }, pollIntervalMs)
    this.onClose(() => clearInterval(timer))
    this.onClose(onNetworkChange(() => void this.checkClientVersion()))
    void this.checkClientVersion()
  }

  appVisibilityChanged(visibility: AppStatusState['visibility']): void {
    const hasReturned = visibility === 'foreground' && this.state.visibility === 'background'
    this.emit({ visibility })
    if (hasReturned) {
      if (this.#unresolvedFailure) this.#unresolvedFailure = 'lost'
      void this.checkClientVersion()
    } else if (visibility === 'background') clearTimeout(this.#checkTimer)
  }

  /** The user comes to another page: whatever has failed there may work by now. */
  pageShown(): void {
    if (this.#unresolvedFailure && this.state.connection === 'success') this.#announceReconnected()
  }

  /** Reacts when the user leaves the app, even if only for a while. Gives the function that ends it. */
  onBackground(listener: () => void): () => void {
    return onChange(
      this,
      ({ visibility }) => visibility === 'background',
      (isInBackground) => isInBackground && listener(),
    )
  }

  /** The same for when they are back. */
  onForeground(listener: () => void): () => void {
    return onChange(
      this,
      ({ visibility }) => visibility === 'foreground',
      (isInForeground) => isInForeground && listener(),
    )
  }

  async checkClientVersion(): Promise<void> {
    const { api, config } = this.services
    const variables = { clientVersion: config.version, buildNumber: parseInt(config.buildNumber, 10) || 0 }
    // A check that fails blocks nobody.
    const response = await api
      .request(GetStavlinBlockStatus, variables, { timeoutMs: 5_000 })
      .catch(() => null)
    const block = response?.check_client_version
    this.emit({
      blockInfo: block
        ? {
            imageUrl: block.image_url ?? undefined,
            title: block.title ?? undefined,
            message: block.message ?? undefined,
            isLiftedByUpdate: block.block_type === 'UPDATE',
          }
        : null,
    })
  }

  #onRequestEnded(error?: ApiError, sentAt = Date.now()): void {
    if (error?.kind === 'aborted') return
    // Whoever runs the server has gone back to an older backup, which doesn't know this version.
    if (error?.code === 'UNKNOWN_OPERATION') void updateWhenIdle()
    const isReached = isServerReached(error)
    if (!isReached) {
      this.#unresolvedFailure = 'lost'
      this.#hasRetryFailed = sentAt >= this.#announcedAt && sentAt < this.#announcedAt + retryWindowMs
    } else if (error) this.#unresolvedFailure ??= 'refused'
    if (this.isClosed || this.state.visibility === 'background') return
    this.#failureCount = isReached ? 0 : this.#failureCount + 1
    if (isReached) this.emit({ connection: 'success' })
    else if (this.#failureCount > 1) this.emit({ connection: 'error' })

    clearTimeout(this.#checkTimer)
    if (isReached) {
      this.#checkCount = 0
      if (this.#unresolvedFailure === 'lost') this.#scheduleReconnected()
      return
    }
    const retryDelayMs = Math.min(firstRetryDelayMs * 2 ** this.#checkCount, maxRetryDelayMs)
    this.#checkTimer = setTimeout(() => {
      this.#checkCount++
      void this.checkClientVersion()
    }, retryDelayMs)
  }

  #scheduleReconnected(): void {
    if (this.#reconnectTimer) return
    const { first, max } = reconnectDelayMs
    this.#reconnectDelayMs = this.#hasRetryFailed ? Math.min(2 * this.#reconnectDelayMs, max) : first
    this.#reconnectTimer = setTimeout(() => {
      this.#reconnectTimer = undefined
      // Else the next answer will say so.
      if (!this.#failureCount && this.state.visibility === 'foreground') this.#announceReconnected()
    }, this.#reconnectDelayMs)
  }

  #announceReconnected(): void {
    clearTimeout(this.#reconnectTimer)
    this.#reconnectTimer = undefined
    this.#announcedAt = Date.now()
    this.#hasRetryFailed = false
    this.#unresolvedFailure = null
    this.services.events.send('ConnectionRestored', {})
  }
}
