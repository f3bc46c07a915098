import * as v from 'valibot'
import { ApiError } from '../api/api'
import { failureOf, refusalOf } from '../api/failure'
import type { Preference, Preferences } from '../storage/preferences'

const sessionShape = v.object({
  uid: v.string(),
  token: v.string(),
  refreshToken: v.string(),
  /** In milliseconds since 1970. */
  expiresAt: v.number(),
})
type StoredSession = v.InferOutput<typeof sessionShape>

export const sessionPreference: Preference<StoredSession | null> = {
  key: 'session',
  fallback: null,
  accepts: (stored): stored is StoredSession => v.is(sessionShape, stored),
}

const answerShape = v.object({
  uid: v.string(),
  token: v.string(),
  refresh_token: v.string(),
  expires_in: v.number(),
})

/** Renewed this long before it runs out, so that it is still good when it arrives. */
const margin = 30_000
const timeout = 10_000

/**
 * Who the app is for the server. The first request makes an anonymous user; from then on this user is kept, and
 * only a server that no longer knows it brings a new one. A token never leaves this class but in a request.
 */
export class Session {
  /** Called when the server knows the old user no more and a new one has taken its place. */
  onReplaced: () => void = () => {}

  #renewal: Promise<StoredSession> | undefined
  /** Serves where nothing can be stored; what is stored may have been renewed by another window. */
  #latest: StoredSession | null = null

  constructor(
    private readonly server: string,
    private readonly preferences: Preferences,
    private readonly fetch: typeof globalThis.fetch = globalThis.fetch.bind(globalThis),
  ) {}

  get uid(): string | undefined {
    return this.#stored?.uid
  }

  /**
   * Sends a request with the token. When the server refuses the token, it is renewed, once for all requests that
   * wait for it, and the request is sent a second and last time.
   */
  async authorized<Answer>(
    send: (token: string) => Promise<Answer>,
    isTokenRefused: (answer: Answer) => boolean,
  ): Promise<Answer> {
    const stored = this.#stored
    const { token } =
      stored && stored.expiresAt > Date.now() + margin ? stored : await this.#renewed(stored?.token)
    const answer = await send(token)
    if (!isTokenRefused(answer)) return answer
    return send((await this.#renewed(token)).token)
  }

  /** Goes on as a new anonymous user. When that fails, the old one stays. */
  async startAnew(): Promise<void> {
    await this.#renewal?.catch(() => {})
    await this.#ask('anonymous')
  }

  get #stored(): StoredSession | null {
    return this.preferences.get(sessionPreference) ?? this.#latest
  }

  /** Ends the account itself, not only its session here. */
  async deleteAccount(): Promise<void> {
    const response = await this.authorized(
      (token) =>
        this.fetch(`${this.server}/auth/account`, {
          method: 'DELETE',
          headers: { Authorization: `Bearer ${token}` },
          signal: AbortSignal.timeout(timeout),
        }),
      ({ status }) => status === 401,
    )
    if (!response.ok) throw await refusalOf(response)
  }

  async #renewed(refused: string | undefined): Promise<StoredSession> {
    const stored = this.#stored
    if (stored && stored.token !== refused) return stored
    this.#renewal ??= this.#renew(stored).finally(() => {
      this.#renewal = undefined
    })
    return this.#renewal
  }

  async #renew(stored: StoredSession | null): Promise<StoredSession> {
    if (!stored) return this.#ask('anonymous')
    try {
      return await this.#ask('refresh', { refresh_token: stored.refreshToken })
    } catch (error) {
      if (!(error instanceof ApiError) || error.code !== 'UNRECOGNIZED_USER_IDENTIFIER') throw error
      const session = await this.#ask('anonymous')
      this.onReplaced()
      return session
    }
  }

  async #ask(path: 'anonymous' | 'refresh', body: object = {}): Promise<StoredSession> {
    try {
      const response = await this.fetch(`${this.server}/auth/${path}`, {
        method: 'POST',
        headers: { 'Content-Type': 'application/json' },
        body: JSON.stringify(body),
        signal: AbortSignal.timeout(timeout),
      })
      if (!response.ok) throw await refusalOf(response)
      const answer = v.parse(answerShape, await response.json())
      const session = {
        uid: answer.uid,
        token: answer.token,
        refreshToken: answer.refresh_token,
        expiresAt: Date.now() + answer.expires_in * 1000,
      }
      this.#latest = session
      this.preferences.set(sessionPreference, session)
      return session
    } catch (error) {
      throw failureOf(error)
    }
  }
}
