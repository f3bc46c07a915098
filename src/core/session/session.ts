import * as v from 'valibot'
import { ApiError } from '../api/api'
import { failureOf, refusalOf } from '../api/failure'
import type { Preference, Preferences } from '../storage/preferences'

const signInProviders = ['google', 'facebook'] as const
export type SignInProvider = (typeof signInProviders)[number]

const sessionShape = v.object({
  uid: v.string(),
  token: v.string(),
  refreshToken: v.string(),
  /** In milliseconds since 1970. */
  expiresAt: v.number(),
  /** Who vouches for the user; nobody does for an anonymous one. */
  provider: v.optional(v.picklist(signInProviders)),
  email: v.optional(v.string()),
  /** Who this phone was on servers that know other people. */
  earlier: v.optional(v.array(v.string())),
})
type StoredSession = v.InferOutput<typeof sessionShape>

export const sessionPreference: Preference<StoredSession | null> = {
  key: 'session',
  fallback: null,
  accepts: (stored): stored is StoredSession => v.is(sessionShape, stored),
}

/** Somebody has signed in, and waits until all that the user had until now has come along. */
const nextSessionPreference: Preference<StoredSession | null> = { ...sessionPreference, key: 'nextSession' }

const answerShape = v.object({
  uid: v.string(),
  token: v.string(),
  refresh_token: v.string(),
  expires_in: v.number(),
  provider: v.optional(v.picklist(signInProviders)),
  email: v.optional(v.string()),
})

/** Renewed this long before it runs out, so that it is still good when it arrives. */
const margin = 30_000
const timeout = 10_000
/** The server takes each code once: whoever gives up early has to sign in anew. */
const signInTimeout = 60_000
/** Codes that say that a token is no good, whatever was asked with it. */
export const tokenRefusals = ['FIREBASE_TOKEN_EXPIRED', 'UNRECOGNIZED_USER_IDENTIFIER']

/**
 * Who the app is for the server. The first request makes an anonymous user; from then on this user is kept. A server that
 * doesn't know them, as it was started on another folder, takes them for a new one until it is back on its own. A token
 * never leaves this class but in a request.
 */
export class Session {
  /** Called when the server takes the phone for another user, who may have been here before. */
  onReplaced: (isBack: boolean) => void = () => {}

  #renewal: Promise<StoredSession> | undefined
  /** Serves only where nothing can be stored: what was stored and is gone may have been another window's next user. */
  #latest: StoredSession | null = null

  constructor(
    private readonly server: string,
    private readonly preferences: Preferences,
    private readonly fetch: typeof globalThis.fetch = globalThis.fetch.bind(globalThis),
  ) {}

  /** Of the phone's account, which stays when somebody signs in. `userId` says whose it is. */
  get uid(): string | undefined {
    return this.#stored?.uid
  }

  get provider(): SignInProvider | undefined {
    return this.#stored?.provider
  }

  get email(): string | undefined {
    return this.#stored?.email
  }

  /** Somebody has signed in whom the app doesn't belong to yet. */
  get hasNext(): boolean {
    return this.preferences.get(nextSessionPreference) !== null
  }

  /**
   * Sends a request with the token. When the server refuses the token, it is renewed, once for all requests that
   * wait for it, and the request is sent a second and last time.
   */
  async authorized<Answer>(
    send: (token: string) => Promise<Answer>,
    isTokenRefused: (answer: Answer) => boolean = () => false,
  ): Promise<Answer> {
    const stored = this.#stored
    const { token } = stored && isFresh(stored) ? stored : await this.#renewed(stored?.token)
    const answer = await send(token)
    if (!isTokenRefused(answer)) return answer
    return send((await this.#renewed(token)).token)
  }

  /** Goes on as a new anonymous user. When that fails, the old one stays. */
  async startAnew(): Promise<void> {
    const oldToken = this.provider && (await this.authorized(async (token) => token))
    const next = await this.#ask('anonymous')
    this.preferences.remove(nextSessionPreference)
    await this.#renewalEnded()
    this.#keep(next)
    // Nothing that the phone has known opens the account any more. The user stays: a provider knows them.
    if (oldToken) void this.#end(oldToken).catch(() => {})
  }

  /** Takes the code that a provider's page has left, and its verifier. The present user stays until `moveOn`. */
  async signIn(code: string, verifier: string): Promise<void> {
    const next = await this.authorized(
      (token) => this.#ask('sign-in', { code, verifier }, token).catch((error: unknown) => failureOf(error)),
      (answer) => answer instanceof ApiError && tokenRefusals.includes(answer.code ?? ''),
    )
    if (next instanceof ApiError) throw next
    this.preferences.set(nextSessionPreference, next)
  }

  /**
   * Goes on as who has signed in, once `merge` has given them what the present user has, and with it this phone. When that
   * fails the present one stays, and it can be called again.
   */
  async moveOn(merge: (from: string, to: string) => Promise<void>): Promise<void> {
    const signedIn = this.preferences.get(nextSessionPreference)
    if (!signedIn) return
    const next = isFresh(signedIn) ? signedIn : await this.#refresh(signedIn)
    if (next.uid !== signedIn.uid) {
      // The server has gone back to a backup: nobody waits for ever for who isn't there any more.
      this.preferences.remove(nextSessionPreference)
      throw new ApiError('The server no longer knows who has signed in', 'refused')
    }
    const { token, provider, email } = next
    await this.authorized((present) => merge(present, token))
    await this.#renewalEnded()
    this.#keep({ ...this.#stored!, provider, email })
    this.preferences.remove(nextSessionPreference)
  }

  get #stored(): StoredSession | null {
    return this.preferences.get(sessionPreference) ?? this.#latest
  }

  /** Ends the account itself, not only its session here. */
  async deleteAccount(): Promise<void> {
    const response = await this.authorized(
      (token) => this.#end(token),
      ({ status }) => status === 401,
    )
    if (!response.ok) throw await refusalOf(response)
  }

  #end(token: string): Promise<Response> {
    return this.fetch(`${this.server}/auth/account`, {
      method: 'DELETE',
      headers: { Authorization: `Bearer ${token}` },
      signal: AbortSignal.timeout(timeout),
    })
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
    // Who finds nothing stored may have been here all the same: the server sees it by its cookie.
    const next = await (stored ? this.#refresh(stored) : this.#ask('anonymous', { known: true }))
    // Another window may have been quicker, also with somebody who has signed in. The cookie has to name them again.
    const present = this.#stored
    if (present && present.uid !== stored?.uid) return this.#renew(present)
    if (!stored || stored.uid === next.uid) return this.#keep(next)
    const earlier = [...new Set(stored.earlier).add(stored.uid)]
    this.#keep({ ...next, earlier })
    this.onReplaced(earlier.includes(next.uid))
    return next
  }

  async #refresh({ refreshToken, email, earlier }: StoredSession): Promise<StoredSession> {
    const next = await this.#ask('refresh', { refresh_token: refreshToken })
    return { ...next, email: next.provider && email, earlier }
  }

  /** One that is still on its way would bring the old user back. */
  async #renewalEnded(): Promise<void> {
    while (this.#renewal) await this.#renewal.catch(() => {})
  }

  #keep(session: StoredSession): StoredSession {
    this.preferences.set(sessionPreference, session)
    this.#latest = this.preferences.get(sessionPreference) ? null : session
    return session
  }

  async #ask(
    path: 'anonymous' | 'refresh' | 'sign-in',
    body: object = {},
    token?: string,
  ): Promise<StoredSession> {
    try {
      const response = await this.fetch(`${this.server}/auth/${path}`, {
        method: 'POST',
        headers: { 'Content-Type': 'application/json', ...(token && { Authorization: `Bearer ${token}` }) },
        body: JSON.stringify(body),
        signal: AbortSignal.timeout(path === 'sign-in' ? signInTimeout : timeout),
      })
      if (!response.ok) throw await refusalOf(response)
      const {
        uid,
        token: fresh,
        refresh_token,
        expires_in,
        ...who
      } = v.parse(answerShape, await response.json())
      return {
        uid,
        token: fresh,
        refreshToken: refresh_token,
        expiresAt: Date.now() + expires_in * 1000,
        ...who,
      }
    } catch (error) {
      throw failureOf(error)
    }
  }
}

function isFresh({ expiresAt }: StoredSession): boolean {
  return expiresAt > Date.now() + margin
}
