import type { AuthenticatedRestClient } from '../api/rest'
import type { AnalyticsBackend, AnalyticsProperties } from './analytics'

interface TrackedEvent {
  readonly name: string
  readonly time: string
  readonly properties: AnalyticsProperties
}

const flushIntervalMs = 5_000
const maxQueueLength = 100

/** Sends events to our own server, every few seconds. Events that can't be sent are dropped. */
export class ServerAnalytics implements AnalyticsBackend {
  #events: TrackedEvent[] = []
  #userProperties: AnalyticsProperties = {}
  #sessionId = crypto.randomUUID()
  #flushTimer: ReturnType<typeof setTimeout> | undefined

  constructor(
    private readonly rest: Pick<AuthenticatedRestClient, 'request'>,
    /** Sends the last events when the page is closed, because its requests continue after that. */
    keepaliveRest: Pick<AuthenticatedRestClient, 'request'>,
  ) {
    addEventListener('pagehide', () => this.#send(keepaliveRest))
  }

  track(name: string, properties: AnalyticsProperties): void {
    this.#events.push({ name, time: new Date().toISOString(), properties })
    if (this.#events.length >= maxQueueLength) this.#send()
    this.#flushTimer ??= setTimeout(() => this.#send(), flushIntervalMs)
  }

  setUserProperties(properties: AnalyticsProperties): void {
    this.#userProperties = { ...this.#userProperties, ...properties }
  }

  flush(): void {
    this.#send()
  }

  /** Does nothing if `id` is given: the server recognises signed-in users by their token. */
  setUser(id?: string): void {
    if (id) return
    this.#send()
    this.#userProperties = {}
    this.#sessionId = crypto.randomUUID()
  }

  #send(rest = this.rest): void {
    clearTimeout(this.#flushTimer)
    this.#flushTimer = undefined
    if (!this.#events.length) return
    const body = JSON.stringify({
      events: this.#events,
      user: this.#userProperties,
      session: this.#sessionId,
    })
    this.#events = []
    rest
      .request('/events', { method: 'POST', headers: { 'Content-Type': 'application/json' }, body })
      .catch(() => {})
  }
}
