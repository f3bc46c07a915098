import * as v from 'valibot'
import { shownLanguage } from '../../l10n'
import { deviceCountryCode } from '../../platform/device'
import { makeChallenge, type SignInWindow } from '../../platform/sign-in-window'
import { ApiError, throwUnlessApiError } from '../api/api'
import type { LoadStatus } from '../models/load-status'
import type { Use } from '../services'
import { StateHolder } from '../state-holder'
import { type Preference, textPreference } from '../storage/preferences'
import { wait } from '../wait'
import { DeleteAccount, GetOrCreateUserProfileMinimal, MergeProfiles } from './operations.generated'
import type { Session, SignInProvider } from './session'

declare module '../events' {
  interface AppEvents {
    /** The app now belongs to another user: reload what is theirs. */
    UserChanged: object
    /** All that the server had of the first is the second's now; what this device keeps has to follow. */
    ProfilesMerged: { from: string; to: string }
    /** Two phones of the user had a pile for quick play each: one of them is in this pocket now. */
    PileInPocket: { pocket: number }
    /** An earlier user of this phone, whom the server hadn't known for a while. */
    UserIsBack: object
    /** Somebody has signed in, or has left. `UserChanged` follows. */
    AccountChanged: { signedOut: boolean }
  }
}

interface AuthState {
  /** The app shows its content once this is `authorized`. */
  readonly accessStatus: 'initial' | 'authorized'
  /** The id under which others know the user; empty until the server was reached for the first time. */
  readonly userId: string
  readonly isAnonymous: boolean
  readonly signInStatus: LoadStatus
  /** Of signing out and deleting the account. */
  readonly leaveStatus: LoadStatus
}

interface AuthServices extends Use<'api' | 'config' | 'preferences' | 'events' | 'analytics'> {
  readonly session: Session
  readonly signInWindow: SignInWindow
}

/** In milliseconds: how long a new user waits for the server at the start, and somebody who signs in. */
const longestWait = 3000
const timeout = 10_000

export const userIdPreference = textPreference('userIdKey')
const verifierPreference = textPreference('signInVerifier')
const leftPreference = textPreference('leftAccount')

const answerShape = v.union([v.object({ code: v.string() }), v.object({ error: v.string() })])
/** What the page at a sign-in's end has left. */
const answerPreference: Preference<v.InferOutput<typeof answerShape> | null> = {
  key: 'signInAnswer',
  fallback: null,
  accepts: (stored) => v.is(answerShape, stored),
}

const providerNames: Record<SignInProvider, string> = { google: 'Google', facebook: 'Facebook' }

/** Who uses the app: somebody anonymous from the first start until they sign in, kept over restarts. */
export class AuthBloc extends StateHolder<AuthState> {
  #signingIn: Promise<void> | undefined
  /** Whose account has left, as long as who comes next isn't known: the app may be closed meanwhile. */
  #leaver: string

  constructor(private readonly services: AuthServices) {
    super({
      accessStatus: 'initial',
      userId: services.preferences.get(userIdPreference),
      isAnonymous: !services.session.provider,
      signInStatus: 'initial',
      leaveStatus: 'initial',
    })
    this.#leaver = services.preferences.get(leftPreference)
    services.session.onReplaced = (isBack) => void this.#replaced(isBack)
    this.onClose(services.events.on('ConnectionRestored', () => void this.#connected()))
    this.onClose(services.signInWindow.onStored(answerPreference.key, () => void this.#answered()))
  }

  /**
   * A known user gets in at once. A new one waits until the server knows them, but not for long: without it the
   * app works too, and the first request that gets through signs them in.
   */
  async initUserRequested(): Promise<void> {
    const loaded = this.#connected()
    const isNew = !this.state.userId
    if (isNew) await Promise.race([loaded, wait(longestWait)])
    this.emit({ accessStatus: 'authorized' })
  }

  /** To be called in the handler of a tap: the provider's page opens in a window of its own. */
  async signInRequested(provider: SignInProvider): Promise<void> {
    const { api, config, preferences, signInWindow } = this.services
    this.emit({ signInStatus: 'loading' })
    try {
      await signInWindow.open(async (hasWindow) => {
        // Without a network the window would show the browser's own error; so it closes again, and the app says why.
        await api.request(GetOrCreateUserProfileMinimal, { countryCode: deviceCountryCode() }, { timeout })
        const { verifier, challenge } = await makeChallenge()
        preferences.remove(answerPreference)
        preferences.set(verifierPreference, verifier)
        const query = new URLSearchParams({
          challenge,
          lang: shownLanguage(),
          ...(hasWindow && { window: '' }),
        })
        return `${config.server}/auth/${provider}/start?${query}`
      })
    } catch {
      this.emit({ signInStatus: 'error' })
      return
    }
    // Closed without an answer, as far as can be told: one that still comes counts all the same.
    const isDone = this.state.signInStatus !== 'loading' || this.#signingIn
    if (!isDone && !preferences.has(answerPreference)) this.emit({ signInStatus: 'initial' })
  }

  async signOutRequested(): Promise<void> {
    await this.#leave(async () => {})
  }

  async deleteAccountRequested(): Promise<void> {
    await this.#leave(async () => {
      const { delete_account } = await this.services.api.request(DeleteAccount, {})
      if (!delete_account?.success) throw new ApiError('The account was not deleted', 'refused')
      // The user is gone for good now; an account that stays behind without one harms nobody.
      await this.services.session.deleteAccount().catch(() => {})
    })
  }

  /** Also what was begun before the app was closed, or the network went. */
  async #connected(): Promise<void> {
    await this.#tryToLoadUser()
    await this.#finishSignIn()
  }

  async #replaced(isBack: boolean): Promise<void> {
    await this.#tryToLoadUser()
    if (isBack) this.services.events.send('UserIsBack', {})
  }

  /** One that is still being finished doesn't know this answer. */
  async #answered(): Promise<void> {
    await this.#signingIn
    await this.#finishSignIn()
  }

  #finishSignIn(): Promise<void> {
    this.#signingIn ??= this.#takeAnswer().finally(() => (this.#signingIn = undefined))
    return this.#signingIn
  }

  async #takeAnswer(): Promise<void> {
    const { session, preferences } = this.services
    const answer = preferences.get(answerPreference)
    if (answer && 'error' in answer) {
      preferences.remove(answerPreference)
      this.emit({ signInStatus: answer.error === 'cancelled' ? 'initial' : 'error' })
    }
    const code = answer && 'code' in answer ? answer.code : undefined
    if (!code && !session.hasNext) return
    const verifier = preferences.get(verifierPreference)
    /** The user may have begun anew meanwhile. */
    const isNewest = () => preferences.get(verifierPreference) === verifier
    this.emit({ signInStatus: 'loading' })
    try {
      if (code) {
        await session.signIn(code, verifier)
        if (isNewest()) {
          preferences.remove(answerPreference)
          preferences.remove(verifierPreference)
        }
      }
      await this.#moveOn()
    } catch (error) {
      // Without the server it goes on as soon as that is back. Whatever it refuses, it would refuse again.
      const isOver = !(error instanceof ApiError) || error.kind === 'refused'
      if (isOver && isNewest()) preferences.remove(answerPreference)
      this.emit({ signInStatus: 'error' })
      throwUnlessApiError(error)
    }
  }

  /** What the user had until now comes along first: until then they stay who they were. */
  async #moveOn(): Promise<void> {
    const { api, session, preferences, events, analytics } = this.services
    const { userId: from } = this.state
    let userId = ''
    let pocket = 0
    await session.moveOn(async (sourceToken, targetToken) => {
      const { merge_profiles } = await api.request(MergeProfiles, { sourceToken, targetToken })
      userId = merge_profiles?.target_user?.id ?? ''
      pocket = Number(merge_profiles?.target_user?.merged)
      if (!userId) throw new ApiError('The server named no user', 'refused')
    })
    preferences.set(userIdPreference, userId)
    this.emit({ userId, isAnonymous: !session.provider, signInStatus: 'success' })
    this.#reportUser()
    analytics.logAnalyticsEvent('merge_user_profile', {
      auth_type: session.provider ?? 'anonymous',
      prev_firebase_uid: session.uid ?? '',
      cur_firebase_uid: session.uid ?? '',
      prev_stavlin_uid: from,
      cur_stavlin_uid: userId,
      is_anonymous: String(this.state.isAnonymous),
    })
    if (from && from !== userId) events.send('ProfilesMerged', { from, to: userId })
    events.send('AccountChanged', { signedOut: false })
    events.send('UserChanged', {})
    if (pocket) events.send('PileInPocket', { pocket })
  }

  #reportUser(): void {
    const { session, analytics } = this.services
    if (session.provider) analytics.setAnalyticsUserId(this.state.userId)
    analytics.setAnalyticsUserProperties({
      stavlin_user_id: this.state.userId,
      firebase_uid: session.uid ?? '',
      email: session.email || 'none',
      user_logged_in: session.provider ? providerNames[session.provider] : 'None',
    })
  }

  /** Nothing is given up before the next user is there. */
  async #leave(beforeLeaving: () => Promise<void>): Promise<void> {
    const { session, preferences, analytics } = this.services
    this.emit({ leaveStatus: 'loading' })
    analytics.sendAnalyticsNow()
    try {
      await beforeLeaving()
      const { uid = '' } = session
      // An account that is deleted is left also when it can't start anew: the server makes a new one then.
      this.#leaver = uid
      preferences.set(leftPreference, uid)
      await session.startAnew()
      await this.#loadUser()
    } catch (error) {
      this.emit({ leaveStatus: 'error' })
      throwUnlessApiError(error)
    }
  }

  /** The new user is known, and nobody has heard of them yet: first all learn that the old one has gone. */
  #left(uid: string, userId: string): void {
    const { session, preferences, events, analytics } = this.services
    this.#leaver = ''
    preferences.remove(leftPreference)
    const now = this.state
    const { uid: newUid = '' } = session
    analytics.logAnalyticsEvent('user_profile_logout', {
      cur_firebase_uid: uid,
      new_firebase_uid: newUid,
      cur_stavlin_uid: userId,
      new_stavlin_uid: now.userId,
    })
    analytics.resetAnalyticsUser()
    analytics.logAnalyticsEvent('user_profile_init_after_logout', {
      prev_firebase_uid: uid,
      cur_firebase_uid: newUid,
      prev_stavlin_uid: userId,
      cur_stavlin_uid: now.userId,
      is_anonymous: String(now.isAnonymous),
    })
    this.emit({ leaveStatus: 'success' })
    events.send('AccountChanged', { signedOut: true })
  }

  /** Until it succeeds the app goes on with what it knows of the user. */
  async #tryToLoadUser(): Promise<void> {
    await this.#loadUser().catch(throwUnlessApiError)
  }

  async #loadUser(): Promise<void> {
    const { api, session, preferences, events } = this.services
    const { userId: from } = this.state
    const countryCode = deviceCountryCode()
    const { get_or_create_user } = await api.request(GetOrCreateUserProfileMinimal, { countryCode })
    const userId = get_or_create_user?.user?.id
    if (!userId) throw new ApiError('The server named no user', 'refused')

    // Asked in passing, it may have been about somebody who has left meanwhile.
    if (from !== this.state.userId) return
    const isNew = userId !== from
    preferences.set(userIdPreference, userId)
    this.emit({ userId, isAnonymous: !session.provider })
    if (isNew && this.#leaver) this.#left(this.#leaver, from)
    this.#reportUser()
    // The two are one already: of the merge only the answer was lost.
    if (isNew && from && session.hasNext) events.send('ProfilesMerged', { from, to: userId })
    // Before anybody is in, there is nothing that could be theirs.
    if (isNew && this.state.accessStatus === 'authorized') events.send('UserChanged', {})
  }
}
