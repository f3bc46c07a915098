import { onNetworkChange } from '../../platform/connection'
import { goOnOnceFree } from '../../platform/new-version'
import { type ApiError, isAnswered } from '../api/api'
import type { ApiClient } from '../api/client'
import type { Use } from '../services'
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
  readonly update: boolean
}

interface AppStatusState {
  /** `error`: the server can't be reached. */
  readonly connection: 'success' | 'error'
  readonly visibility: 'foreground' | 'background'
  /** Set while the server no longer wants to hear from this version. */
  readonly blockInfo: ClientBlockInfo | null
}

interface AppStatusServices extends Use<'config' | 'events'> {
  readonly api: Pick<ApiClient, 'request' | 'onEnded'>
}

const usualPause = 180_000
/** A request may fail by chance; only a second failure, found soon after, says that the server is away. */
const pauseAfterFirstFailure = 500
/** Then it is looked for ever more seldom. */
const pauseWhileAway = 5_000
/**
 * In milliseconds, from the server's answer to the event that has everything tried again: what failed last may not know
 * of it yet. It grows as long as something that is asked right after that is lost again.
 */
const pauseBeforeRetry = { first: 500, longest: 60_000 }
const rightAfter = 3_000

/** Whether the server is there, and whether it still wants to hear from this version of the app. */
export class AppStatusBloc extends StateHolder<AppStatusState> {
  #failures = 0
  /** How often it has been looked for since it was there. */
  #checks = 0
  #retry: ReturnType<typeof setTimeout> | undefined
  /** Since everything was last tried again, something got lost on the way, or was refused. */
  #missed: 'lost' | 'refused' | null = null
  #tryingAgain: ReturnType<typeof setTimeout> | undefined
  #triedAt = 0
  /** What was lost last had just been tried again. */
  #isInVain = false
  #pause = pauseBeforeRetry.first

  constructor(private readonly services: AppStatusServices) {
    super({ connection: 'success', visibility: 'foreground', blockInfo: null })
    services.api.onEnded = (failure, askedAt) => this.#requestEnded(failure, askedAt)
    this.onClose(() => clearTimeout(this.#retry))
    this.onClose(() => clearTimeout(this.#tryingAgain))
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
    if (returned) {
      if (this.#missed) this.#missed = 'lost'
      void this.checkClientVersion()
    } else if (visibility === 'background') clearTimeout(this.#retry)
  }

  /** The user comes to another page: whatever has failed there may work by now. */
  pageShown(): void {
    if (this.#missed && this.state.connection === 'success') this.#tryAgain()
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
    const { api, config } = this.services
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

  #requestEnded(failure?: ApiError, askedAt = Date.now()): void {
    if (failure?.kind === 'aborted') return
    // Whoever runs the server has gone back to an older backup, which doesn't know this version.
    if (failure?.code === 'UNKNOWN_OPERATION') void goOnOnceFree()
    const isReached = isAnswered(failure)
    if (!isReached) {
      this.#missed = 'lost'
      this.#isInVain = askedAt >= this.#triedAt && askedAt < this.#triedAt + rightAfter
    } else if (failure) this.#missed ??= 'refused'
    if (this.isClosed || this.state.visibility === 'background') return
    this.#failures = isReached ? 0 : this.#failures + 1
    if (isReached) this.emit({ connection: 'success' })
    else if (this.#failures > 1) this.emit({ connection: 'error' })

    clearTimeout(this.#retry)
    if (isReached) {
      this.#checks = 0
      if (this.#missed === 'lost') this.#tryAgainSoon()
      return
    }
    const pause = Math.min(pauseAfterFirstFailure * 2 ** this.#checks, pauseWhileAway)
    this.#retry = setTimeout(() => {
      this.#checks++
      void this.checkClientVersion()
    }, pause)
  }

  #tryAgainSoon(): void {
    if (this.#tryingAgain) return
    const { first, longest } = pauseBeforeRetry
    this.#pause = this.#isInVain ? Math.min(2 * this.#pause, longest) : first
    this.#tryingAgain = setTimeout(() => {
      this.#tryingAgain = undefined
      // Else the next answer will say so.
      if (!this.#failures && this.state.visibility === 'foreground') this.#tryAgain()
    }, this.#pause)
  }

  #tryAgain(): void {
    clearTimeout(this.#tryingAgain)
    this.#tryingAgain = undefined
    this.#triedAt = Date.now()
    this.#isInVain = false
    this.#missed = null
    this.services.events.send('ConnectionRestored', {})
  }
}
