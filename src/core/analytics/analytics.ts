type AnalyticsValue = string | number
export type AnalyticsProperties = Readonly<Record<string, AnalyticsValue>>

/** Interface of an analytics service, so that another one can replace `ServerAnalytics`. */
export interface AnalyticsBackend {
  track(event: string, properties: AnalyticsProperties): void
  setUserProperties(properties: AnalyticsProperties): void
  /** Without an `id`, the following events belong to a new, unknown user. */
  setUser(id?: string): void
  /** Sends the queued events, if the service has a queue. */
  flush?(): void
}

/** Reports what the user does. Errors of the analytics service never reach the caller. */
export class AnalyticsService {
  constructor(private readonly backend: AnalyticsBackend) {}

  logAnalyticsEvent(name: string, properties: AnalyticsProperties = {}): void {
    this.#ignoreErrors(() => this.backend.track(name, properties))
  }

  setAnalyticsUserProperty(name: string, value: AnalyticsValue): void {
    this.setAnalyticsUserProperties({ [name]: value })
  }

  setAnalyticsUserProperties(properties: AnalyticsProperties): void {
    this.#ignoreErrors(() => this.backend.setUserProperties(properties))
  }

  /**
   * Call this before the app switches to another user. Otherwise, queued events would be attributed to that
   * user.
   */
  flushAnalytics(): void {
    this.#ignoreErrors(() => this.backend.flush?.())
  }

  setAnalyticsUserId(id: string): void {
    this.#ignoreErrors(() => this.backend.setUser(id))
  }

  resetAnalyticsUser(): void {
    this.#ignoreErrors(() => this.backend.setUser())
  }

  #ignoreErrors(report: () => void): void {
    try {
      report()
    } catch (error) {
      console.warn('Analytics failed:', error)
    }
  }
}
