import { onNetworkChange } from '../../platform/connection'
import { updateWhenIdle } from '../../platform/app-update'
import { type ApiError, isServerReached } from '../api/api'
import type { ApiClient } from '../api/client'
import type { PickServices } from '../services'
import { StateHolder } from '../state-holder'
import { GetStavlinBlockStatus } from './operations.generated'

declare module '../events' {
  interface AppEvents {
    /**
     * Retry what has failed. Sent when the server is reachable again, and when the user opens another page or
     * returns to the app.
     */
    ConnectionRestored: object
  }
}

interface ClientBlockInfo {
  readonly imageUrl?: string
  readonly title?: string
  readonly message?: string
  /** Whether the block ends when the user updates the app. */
  readonly isLiftedByUpdate: boolean
}

interface AppStatusState {
  /** `error`: the server is unreachable. */
  readonly connection: 'success' | 'error'
  readonly visibility: 'foreground' | 'background'
  /** Why the server blocks this version of the app; null if it doesn't. */
  readonly blockInfo: ClientBlockInfo | null
}

interface AppStatusServices extends PickServices<'config' | 'events'> {
  readonly api: Pick<ApiClient, 'request' | 'onRequestEnded'>
}

const pollIntervalMs = 180_000
/**
 * After a network error, the app checks the server this much later. If that check fails too, the server
 * counts as unreachable.
 */
const firstRetryDelayMs = 500
/** The app repeats the check until the server responds. The delay doubles each time, up to this maximum. */
const maxRetryDelayMs = 5_000
/**
 * When the server responds again, `ConnectionRestored` is sent after this delay, because other requests may
 * still be failing. The delay doubles each time the retries after this event fail.
 */
const reconnectDelayMs = { first: 500, max: 60_000 }
const retryWindowMs = 3_000

/** Whether the server is reachable and supports this version of the app. */
export class AppStatusBloc extends StateHolder<AppStatusState> {
  #failureCount = 0
  /** Number of checks since the server was last reachable. */
  #checkCount = 0
  #checkTimer: ReturnType<typeof setTimeout> | undefined
  /**
   * How requests have failed since the last `ConnectionRestored`: `lost` if one got no response, `refused` if
   * the server responded with errors, null if none has failed.
   */
  #unresolvedFailure: 'lost' | 'refused' | null = null
  #reconnectTimer: ReturnType<typeof setTimeout> | undefined
  #announcedAt = 0
  /** Whether the last lost request was sent right after `ConnectionRestored`. */
  #hasRetryFailed = false
  #reconnectDelayMs = reconnectDelayMs.first

  constructor(private readonly services: AppStatusServices) {
    super({ connection: 'success', visibility: 'foreground', blockInfo: null })
    services.api.onRequestEnded = (error, sentAt) => this.#onRequestEnded(error, sentAt)
    this.onClose(() => clearTimeout(this.#checkTimer))
    this.onClose(() => clearTimeout(this.#reconnectTimer))
  }

  /** Checks the server now, then every few minutes, and more often while it is unreachable. */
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

  /** Call this when the user opens another page. Retries failed requests, because they may succeed now. */
  pageShown(): void {
    if (this.#unresolvedFailure && this.state.connection === 'success') this.#announceReconnected()
  }

  /** Calls `listener` whenever the user leaves the app, even briefly. Returns the unsubscribe function. */
  onBackground(listener: () => void): () => void {
    return this.on('visibility', (visibility) => visibility === 'background' && listener())
  }

  /** Calls `listener` whenever the user returns to the app. Returns the unsubscribe function. */
  onForeground(listener: () => void): () => void {
    return this.on('visibility', (visibility) => visibility === 'foreground' && listener())
  }

  /**
   * Asks the server whether it blocks this version of the app. Like every request, this also updates
   * `connection`: see `#onRequestEnded`.
   */
  async checkClientVersion(): Promise<void> {
    const { api, config } = this.services
    const variables = { clientVersion: config.version, buildNumber: parseInt(config.buildNumber, 10) || 0 }
    // If the check fails, the app is not blocked.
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
    // If the server doesn't know an operation, it is older than the app, because the operator has restored a
    // backup. The app then reloads in the server's version.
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
      // Announces nothing if the server is unreachable again or the app is hidden. The next successful
      // request then restarts this timer.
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
