import { wait } from '../wait'
import { isServerReached, type OnStale } from './api'
import { cacheKeyOf, type ResponseCache, type PartsVersions, type CacheableRequest } from './response-cache'

export interface ApiResponse<Data> {
  readonly data: Data
  /** The versions of the user's bricks that the response is based on. */
  readonly parts: PartsVersions
}

/** Response to a slow request whose caller got a cached response instead. */
interface LateResponse {
  readonly data: Promise<unknown>
  /** The value of `#mutationCount` when the request was sent. */
  readonly mutationCount: number
}

/**
 * How long to wait for the server before returning a cached response; shorter if the server has been slow
 * before.
 */
const fallbackDelayMs = { usual: 3000, whenSlow: 500 }

/** Returns the server's response, or a cached one if the server is unreachable or slow. */
export class StaleFallback {
  #isServerUnreachable = false
  /** Whether the server is unreachable, or was so slow that a cached response was returned. */
  #isSlow = false
  /** Called when the server is reachable again. */
  readonly #reconnectListeners = new Set<() => void>()
  /**
   * Responses that arrived after a cached one was returned, by cache key. Each is kept just long enough for
   * the caller to repeat the request.
   */
  readonly #lateResponses = new Map<string, LateResponse>()
  #mutationCount = 0

  constructor(
    private readonly responseCache: Pick<ResponseCache, 'read' | 'write'>,
    private readonly isCurrentUser: (uid: string) => boolean,
  ) {}

  async request<Data>(
    request: CacheableRequest,
    onStale: OnStale | null,
    send: () => Promise<ApiResponse<Data>>,
  ): Promise<Data> {
    const cacheKey = cacheKeyOf(request)
    const late = this.#lateResponses.get(cacheKey)
    if (late?.mutationCount === this.#mutationCount) return late.data as Promise<Data>

    const mutationCount = this.#mutationCount
    const data = send().then((response) => {
      if (this.isCurrentUser(request.uid))
        void this.responseCache.write(request, response.data, response.parts)
      return response.data
    })
    if (!onStale) return data
    const hasResponded = data.then(() => true, isServerReached)
    if (await Promise.race([hasResponded, wait(fallbackDelayMs[this.#isSlow ? 'whenSlow' : 'usual'])]))
      return data
    const cached = await this.responseCache.read(request)
    if (!cached || !this.isCurrentUser(request.uid)) return data
    this.#isSlow = true
    onStale(this.#whenFresh(hasResponded, cacheKey, { data, mutationCount }))
    return cached as Data
  }

  /** Called after each request. */
  setServerReachable(isReachable: boolean): void {
    const isReconnected = isReachable && this.#isServerUnreachable
    this.#isServerUnreachable = this.#isSlow = !isReachable
    // If the server was only slow, each caller is notified when its own response arrives.
    if (!isReconnected) return
    for (const notify of this.#reconnectListeners) notify()
    this.#reconnectListeners.clear()
  }

  /**
   * Prevents `request` from returning a late response that lacks the change of a mutation. Called before and
   * after each mutation.
   */
  invalidatePending(): void {
    this.#mutationCount++
  }

  /**
   * Resolves once the late response has arrived or the server is reachable again. If the caller then repeats
   * its request immediately, it gets the late response.
   */
  #whenFresh(hasResponded: Promise<boolean>, cacheKey: string, lateResponse: LateResponse): Promise<void> {
    return new Promise((resolve) => {
      this.#reconnectListeners.add(resolve)
      void hasResponded.then((isReached) => {
        // If the server is unreachable, `setServerReachable` resolves the promise later.
        if (!isReached && this.#isServerUnreachable) return
        if (isReached) {
          this.#lateResponses.set(cacheKey, lateResponse)
          setTimeout(() => this.#lateResponses.delete(cacheKey))
        }
        this.#reconnectListeners.delete(resolve)
        resolve()
      })
    })
  }
}
