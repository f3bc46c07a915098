type AnalyticsValue = string | number
export type AnalyticsProperties = Readonly<Record<string, AnalyticsValue>>

/** What an outside service for analytics has to offer. */
export interface AnalyticsBackend {
  track(event: string, properties: AnalyticsProperties): void
  setUserProperties(properties: AnalyticsProperties): void
  /** Without an id the service goes on with somebody new. */
  setUser(id?: string): void
  /** For one that collects events: sends what there is. */
  flush?(): void
}

/** Reports what the user does. It never fails its caller and is never waited for. */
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

  /** To be called before another user comes, who has done none of it. */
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
