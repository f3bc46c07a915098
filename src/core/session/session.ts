import * as v from 'valibot'
import { ApiError } from '../api/api'
import { toApiError, errorFromResponse } from '../api/to-api-error'
import type { Preference, Preferences } from '../storage/preferences'
import { wait } from '../wait'

const signInProviders = ['google', 'facebook'] as const
export type SignInProvider = (typeof signInProviders)[number]

const sessionSchema = v.object({
  uid: v.string(),
  token: v.string(),
  refreshToken: v.string(),
  /** Unix time in milliseconds. */
  expiresAt: v.number(),
  /** The sign-in provider; undefined for anonymous users. */
  provider: v.optional(v.picklist(signInProviders)),
  email: v.optional(v.string()),
  /**
   * Ids of this phone's earlier accounts, which were missing on the server. They may reappear there, for
   * example if the operator had only started the server with the wrong data folder.
   */
  earlier: v.optional(v.array(v.string())),
})
type StoredSession = v.InferOutput<typeof sessionSchema>

export const sessionPreference: Preference<StoredSession | null> = {
  key: 'session',
  fallback: null,
  accepts: (stored): stored is StoredSession => v.is(sessionSchema, stored),
}

/**
 * Session of a user who has just signed in. It becomes the current session once `completeSignIn` has merged
 * the users.
 */
const pendingSessionPreference: Preference<StoredSession | null> = {
  ...sessionPreference,
  key: 'nextSession',
}

const sessionResponseSchema = v.object({
  uid: v.string(),
  token: v.string(),
  refresh_token: v.string(),
  expires_in: v.number(),
  provider: v.optional(v.picklist(signInProviders)),
  email: v.optional(v.string()),
})

/** Tokens are refreshed a little before they expire, so that they are still valid on arrival. */
const expiryMarginMs = 30_000
const timeoutMs = 10_000
const retryDelayMs = 400
/**
 * Longer than `timeoutMs`, because the server accepts each sign-in code only once: after a timeout, the user
 * has to sign in again.
 */
const signInTimeoutMs = 60_000
/** Error codes of the server for an invalid token. */
export const tokenErrorCodes = ['FIREBASE_TOKEN_EXPIRED', 'UNRECOGNIZED_USER_IDENTIFIER']

/**
 * The user's session on the server. The first request creates an anonymous user.
 *
 * If the operator starts the server with the wrong data folder, it doesn't know this user and creates a new
 * one. With the right folder, the phone returns to its old user.
 */
export class Session {
  /**
   * Called when the server has replaced the user. `isPreviousUser`: whether the new user is an earlier user
   * of this phone.
   */
  onUserReplaced: (isPreviousUser: boolean) => void = () => {}
  /** Whether the last request of `ApiClient`, which sets this, got no response. */
  isServerUnreachable = false

  #refreshInFlight: Promise<StoredSession> | undefined
  /**
   * The session, if the browser can't store it. A stored session is not copied here, because another window
   * may replace it.
   */
  #unstoredSession: StoredSession | null = null
  /**
   * Account id that this window has used last. Shows whether the user has changed, even after the browser has
   * deleted the storage.
   */
  #lastUid: string | undefined

  constructor(
    private readonly server: string,
    private readonly preferences: Preferences,
    private readonly fetch: typeof globalThis.fetch = globalThis.fetch.bind(globalThis),
  ) {}

  /**
   * Id of the account, not of the user. It stays the same when the user signs in. `AuthBloc` has the user's
   * public id.
   */
  get uid(): string | undefined {
    return this.#stored?.uid
  }

  get provider(): SignInProvider | undefined {
    return this.#stored?.provider
  }

  get email(): string | undefined {
    return this.#stored?.email
  }

  /** Whether a user has signed in but `completeSignIn` has not finished yet. */
  get hasPendingSignIn(): boolean {
    return this.preferences.get(pendingSessionPreference) !== null
  }

  /**
   * Sends a request with a valid token. If the server rejects the token, it is refreshed once for all waiting
   * requests, and each request is sent one more time.
   */
  async withToken<Result>(
    send: (token: string) => Promise<Result>,
    isTokenRejected: (result: Result) => boolean = () => false,
  ): Promise<Result> {
    const stored = this.#stored
    const { uid, token } = stored && isFresh(stored) ? stored : await this.#refreshedSession(stored?.token)
    this.#lastUid = uid
    const result = await send(token)
    if (!isTokenRejected(result)) return result
    // If the user has signed out meanwhile, the request must not apply to the next user of the phone.
    const current = this.#stored
    if (current && current.uid !== uid && !current.earlier?.includes(uid)) return result
    return send((await this.#refreshedSession(token)).token)
  }

  /** Switches to a new anonymous user. If this fails, the old user stays. */
  async switchToAnonymous(): Promise<void> {
    const oldToken = this.provider && (await this.withToken(async (token) => token))
    const newSession = await this.#requestSession('anonymous')
    this.preferences.remove(pendingSessionPreference)
    await this.#refreshSettled()
    this.#saveSession(newSession)
    // Each phone has its own account for the user. Deleting this account only makes its tokens invalid. The
    // user's data stays on the server for the next sign-in.
    if (oldToken) void this.#deleteAccountOf(oldToken).catch(() => {})
  }

  /** Exchanges the code from the provider's page for a session. `completeSignIn` then switches to it. */
  async signIn(code: string, verifier: string): Promise<void> {
    const newSession = await this.withToken(
      (token) =>
        this.#requestSession('sign-in', { code, verifier }, token).catch((error: unknown) =>
          toApiError(error),
        ),
      (result) => result instanceof ApiError && tokenErrorCodes.includes(result.code ?? ''),
    )
    if (newSession instanceof ApiError) throw newSession
    this.preferences.set(pendingSessionPreference, newSession)
  }

  /**
   * Switches to the signed-in user after `merge` has moved the current user's data to them. If this fails,
   * the current user stays, and `completeSignIn` can be called again.
   */
  async completeSignIn(merge: (from: string, to: string) => Promise<void>): Promise<void> {
    const pending = this.preferences.get(pendingSessionPreference)
    if (!pending) return
    const newSession = isFresh(pending) ? pending : await this.#refresh(pending)
    if (newSession.uid !== pending.uid) {
      // The server was restored from a backup that doesn't include the signed-in user.
      this.preferences.remove(pendingSessionPreference)
      throw new ApiError('The server no longer knows the signed-in user', 'refused')
    }
    const { token, provider, email } = newSession
    await this.withToken((currentToken) => merge(currentToken, token))
    await this.#refreshSettled()
    this.#saveSession({ ...this.#stored!, provider, email })
    this.preferences.remove(pendingSessionPreference)
  }

  get #stored(): StoredSession | null {
    return this.preferences.get(sessionPreference) ?? this.#unstoredSession
  }

  /** Deletes the account on the server, not only the session on this device. */
  async deleteAccount(): Promise<void> {
    const response = await this.withToken(
      (token) => this.#deleteAccountOf(token),
      ({ status }) => status === 401,
    )
    if (!response.ok) throw await errorFromResponse(response)
  }

  #deleteAccountOf(token: string): Promise<Response> {
    return this.fetch(`${this.server}/auth/account`, {
      method: 'DELETE',
      headers: { Authorization: `Bearer ${token}` },
      signal: AbortSignal.timeout(timeoutMs),
    })
  }

  async #refreshedSession(rejectedToken: string | undefined): Promise<StoredSession> {
    const stored = this.#stored
    if (stored && stored.token !== rejectedToken) return stored
    this.#refreshInFlight ??= this.#refreshOrCreate(stored).finally(() => {
      this.#refreshInFlight = undefined
    })
    return this.#refreshInFlight
  }

  async #refreshOrCreate(stored: StoredSession | null): Promise<StoredSession> {
    // Without a stored session, the server may still recognise the phone by its cookie.
    const newSession = await (stored
      ? this.#refresh(stored)
      : this.#requestSession('anonymous', { known: true }))
    // If another window has switched accounts during the request, this response has overwritten the new
    // account's cookie. Refreshing the new account's session restores that cookie.
    const current = this.#stored
    if (current && current.uid !== stored?.uid) return this.#refreshOrCreate(current)
    if (!stored) {
      this.#saveSession(newSession)
      // The browser has deleted the cookie too, or another window had switched accounts before.
      if (this.#lastUid && this.#lastUid !== newSession.uid) this.onUserReplaced(false)
      return newSession
    }
    if (stored.uid === newSession.uid) return this.#saveSession(newSession)
    const earlier = [...new Set(stored.earlier).add(stored.uid)]
    this.#saveSession({ ...newSession, earlier })
    this.onUserReplaced(earlier.includes(newSession.uid))
    return newSession
  }

  async #refresh({ refreshToken, email, earlier }: StoredSession): Promise<StoredSession> {
    const newSession = await this.#requestSession('refresh', { refresh_token: refreshToken })
    return { ...newSession, email: newSession.provider && email, earlier }
  }

  /** Waits for a pending refresh, which would otherwise restore the old user. */
  async #refreshSettled(): Promise<void> {
    while (this.#refreshInFlight) await this.#refreshInFlight.catch(() => {})
  }

  #saveSession(session: StoredSession): StoredSession {
    this.preferences.set(sessionPreference, session)
    this.#unstoredSession = this.preferences.get(sessionPreference) ? null : session
    return session
  }

  async #requestSession(
    path: 'anonymous' | 'refresh' | 'sign-in',
    body: object = {},
    token?: string,
    isRetry = false,
  ): Promise<StoredSession> {
    try {
      const response = await this.fetch(`${this.server}/auth/${path}`, {
        method: 'POST',
        headers: { 'Content-Type': 'application/json', ...(token && { Authorization: `Bearer ${token}` }) },
        body: JSON.stringify(body),
        signal: AbortSignal.timeout(path === 'sign-in' ? signInTimeoutMs : timeoutMs),
      })
      if (!response.ok) throw await errorFromResponse(response)
      const {
        uid,
        token: newToken,
        refresh_token,
        expires_in,
        ...account
      } = v.parse(sessionResponseSchema, await response.json())
      return {
        uid,
        token: newToken,
        refreshToken: refresh_token,
        expiresAt: Date.now() + expires_in * 1000,
        ...account,
      }
    } catch (error) {
      const apiError = toApiError(error)
      // While the server is unreachable, a second attempt to refresh the token would only delay the cached
      // response to the request that needs it.
      const isPointless = path === 'refresh' && this.isServerUnreachable
      if (isRetry || isPointless || apiError.kind !== 'offline') throw apiError
      // One lost request shouldn't make signing in or out fail, nor a change that is sent only once.
      await wait(retryDelayMs)
      return this.#requestSession(path, body, token, true)
    }
  }
}

function isFresh({ expiresAt }: StoredSession): boolean {
  return expiresAt > Date.now() + expiryMarginMs
}
