import type { AnalyticsBackend, AnalyticsProperties } from './analytics'

interface Entry {
  readonly type: 'event' | 'user'
  readonly name: string
  readonly at: string
  readonly properties: AnalyticsProperties
}

const pause = 5_000
const longestQueue = 200

/** Sends everything to our own server, a few seconds' worth at a time. What can't be sent is let go. */
export class ServerAnalytics implements AnalyticsBackend {
  #queue: Entry[] = []
  #user = ''
  #timer: ReturnType<typeof setTimeout> | undefined

  constructor(private readonly server: string) {
    addEventListener('pagehide', () => this.#send())
  }

  track(event: string, properties: AnalyticsProperties): void {
    this.#add('event', event, properties)
  }

  setUserProperties(properties: AnalyticsProperties): void {
    this.#add('user', this.#user, properties)
  }

  setUser(id = ''): void {
    this.#user = id
  }

  #add(type: Entry['type'], name: string, properties: AnalyticsProperties): void {
    if (this.#queue.length >= longestQueue) this.#send()
    this.#queue.push({ type, name, at: new Date().toISOString(), properties })
    this.#timer ??= setTimeout(() => this.#send(), pause)
  }

  #send(): void {
    clearTimeout(this.#timer)
    this.#timer = undefined
    if (!this.#queue.length) return
    const body = JSON.stringify({ user: this.#user, entries: this.#queue })
    this.#queue = []
    // A beacon still leaves when the page is closed, and never disturbs it.
    navigator.sendBeacon(`${this.server}/analytics`, new Blob([body], { type: 'application/json' }))
  }
}
