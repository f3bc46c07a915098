import type { Session } from '../session/session'
import type { AppConfig } from '../settings/app-config'
import { toApiError, errorFromResponse } from './to-api-error'

/** Sends requests other than GraphQL, with the user's token. Throws an `ApiError` on failure. */
export class AuthenticatedRestClient {
  constructor(
    private readonly config: Pick<AppConfig, 'server'>,
    private readonly session: Pick<Session, 'withToken'>,
    private readonly fetch: typeof globalThis.fetch = globalThis.fetch.bind(globalThis),
  ) {}

  async request(path: `/${string}`, options: RequestInit = {}): Promise<Response> {
    try {
      const response = await this.session.withToken(
        (token) => {
          const headers = new Headers(options.headers)
          headers.set('Authorization', `Bearer ${token}`)
          return this.fetch(this.config.server + path, { ...options, headers })
        },
        ({ status }) => status === 401,
      )
      if (!response.ok) throw await errorFromResponse(response)
      return response
    } catch (error) {
      throw toApiError(error)
    }
  }
}
