import * as v from 'valibot'
import { currentLanguage } from '../../l10n'
import { deviceCountryCode } from '../../platform/device'
import { createPkceChallenge, type SignInWindow } from '../../platform/sign-in-window'
import { ApiError, throwUnlessApiError } from '../api/api'
import type { LoadStatus } from '../models/load-status'
import type { PickServices } from '../services'
import { StateHolder } from '../state-holder'
import { type Preference, textPreference } from '../storage/preferences'
import { wait } from '../wait'
import { DeleteAccount, GetOrCreateUserProfileMinimal, MergeProfiles } from './operations.generated'
import type { Session, SignInProvider } from './session'

declare module '../events' {
  interface AppEvents {
    /** The app now belongs to another user: reload all user data. */
    UserChanged: object
    /** The server has moved all data of user `from` to user `to`: update what this device has stored. */
    ProfilesMerged: { from: string; to: string }
    /**
     * The server has turned the user's previous quick-play scan into the pocket with this number, because the
     * new one shows the demo photo or comes from another phone.
     */
    PileMovedToPocket: { pocket: number }
    /** This phone has returned to an earlier user, because the server has that user's data again. */
    PreviousUserRestored: object
    /**
     * The user is about to sign out: send unsaved changes now. Signing out waits until they are saved, but at
     * most ten seconds.
     */
    SignOutStarted: { readonly waitUntil: (saved: Promise<unknown>) => void }
    /** A user has signed in, signed out or deleted the account. `UserChanged` follows. */
    AccountChanged: { signedOut: boolean }
  }
}

interface AuthState {
  /** The app shows its content once this is `authorized`. */
  readonly accessStatus: 'initial' | 'authorized'
  /** Public id of the user; empty until the server has responded for the first time. */
  readonly userId: string
  readonly isAnonymous: boolean
  readonly signInStatus: LoadStatus
  /** Status of signing out or deleting the account. */
  readonly signOutStatus: LoadStatus
}

interface AuthServices extends PickServices<'api' | 'config' | 'preferences' | 'events' | 'analytics'> {
  readonly session: Session
  readonly signInWindow: SignInWindow
}

/** How long the app waits for a new user's profile when it starts. */
const maxStartUpWaitMs = 3000
const timeoutMs = 10_000
/**
 * The result of a sign-in is first processed by the window in which the user has started it. Other windows
 * wait this long, in case that window was closed or reloaded.
 */
const otherWindowDelayMs = 5_000

export const userIdPreference = textPreference('userIdKey')
const verifierPreference = textPreference('signInVerifier')
const signedOutUidPreference = textPreference('leftAccount')

const signInResultSchema = v.union([v.object({ code: v.string() }), v.object({ error: v.string() })])
/** Result of a sign-in, which the last page in the provider's window has stored. */
const signInResultPreference: Preference<v.InferOutput<typeof signInResultSchema> | null> = {
  key: 'signInAnswer',
  fallback: null,
  accepts: (stored) => v.is(signInResultSchema, stored),
}

const providerNames: Record<SignInProvider, string> = { google: 'Google', facebook: 'Facebook' }

/** Signs the user in and out. Users are anonymous until they sign in. */
export class AuthBloc extends StateHolder<AuthState> {
  #signInInProgress: Promise<void> | undefined
  /** Verifier of the sign-in that the user has started last in this window of the app. */
  #ownVerifier: string | undefined
  /** Account id of the user who is signing out, until the next user is known. Survives a restart. */
  #signedOutUid: string

  constructor(private readonly services: AuthServices) {
    super({
      accessStatus: 'initial',
      userId: services.preferences.get(userIdPreference),
      isAnonymous: !services.session.provider,
      signInStatus: 'initial',
      signOutStatus: 'initial',
    })
    this.#signedOutUid = services.preferences.get(signedOutUidPreference)
    services.session.onUserReplaced = (isPreviousUser) => void this.#onUserReplaced(isPreviousUser)
    this.onClose(services.events.on('ConnectionRestored', () => void this.#loadUserAndFinishSignIn()))
    this.onClose(
      services.signInWindow.onStorageChange(signInResultPreference.key, () => void this.#onSignInResult()),
      // Another window of the app has signed in or out.
      services.signInWindow.onStorageChange(userIdPreference.key, () => void this.#tryToLoadUser()),
    )
  }

  /**
   * Lets a known user in immediately. A new user waits for the server, but not for long: the app also works
   * without a profile, and the first successful request creates one.
   */
  async initUserRequested(): Promise<void> {
    const loaded = this.#loadUserAndFinishSignIn()
    const isNew = !this.state.userId
    if (isNew) await Promise.race([loaded, wait(maxStartUpWaitMs)])
    this.emit({ accessStatus: 'authorized' })
  }

  /** Call this in a tap handler: browsers open the provider's page in a new window only there. */
  async signInRequested(provider: SignInProvider): Promise<void> {
    const { api, config, session, preferences, signInWindow } = this.services
    const isUnfinished = session.hasPendingSignIn
    this.emit({ signInStatus: 'loading' })
    try {
      await signInWindow.open(async (hasWindow) => {
        // If the server is unreachable, this request fails and the window closes, instead of showing the
        // browser's error page.
        await api.request(GetOrCreateUserProfileMinimal, { countryCode: deviceCountryCode() }, { timeoutMs })
        if (isUnfinished) {
          // The user may choose another person's account now. If the earlier sign-in finished only after that
          // choice, the server would merge the accounts of both.
          await this.#finishSignIn()
          if (this.state.signInStatus !== 'error')
            throw new ApiError('The earlier sign-in has succeeded, or may still do so', 'refused')
          this.emit({ signInStatus: 'loading' })
        }
        const { verifier, challenge } = await createPkceChallenge()
        preferences.remove(signInResultPreference)
        preferences.set(verifierPreference, verifier)
        this.#ownVerifier = verifier
        const query = new URLSearchParams({
          challenge,
          lang: currentLanguage(),
          ...(hasWindow && { window: '' }),
        })
        return `${config.server}/auth/${provider}/start?${query}`
      })
    } catch {
      this.emit({ signInStatus: isUnfinished && session.provider ? 'success' : 'error' })
      return
    }
    // If the window has closed without a result, the user can try again. A result that arrives later still
    // counts.
    const isDone = this.state.signInStatus !== 'loading' || this.#signInInProgress
    if (!isDone && !preferences.has(signInResultPreference)) this.emit({ signInStatus: 'initial' })
  }

  async signOutRequested(): Promise<void> {
    await this.#signOut(async () => {
      const savings: Promise<unknown>[] = []
      this.services.events.send('SignOutStarted', { waitUntil: (saved) => void savings.push(saved) })
      await Promise.race([Promise.allSettled(savings), wait(timeoutMs)])
    })
  }

  async deleteAccountRequested(): Promise<void> {
    await this.#signOut(async () => {
      const { delete_account } = await this.services.api.request(
        DeleteAccount,
        {},
        { retryUnlessChanged: [] },
      )
      if (!delete_account?.success) throw new ApiError('The account was not deleted', 'refused')
      // `DeleteAccount` has already deleted the user's data. If the next request fails, an empty account is
      // left, which does no harm.
      await this.services.session.deleteAccount().catch(() => {})
    })
  }

  /** Also finishes a sign-in that was interrupted by closing the app or by a network error. */
  async #loadUserAndFinishSignIn(): Promise<void> {
    await this.#tryToLoadUser()
    await this.#finishSignIn()
  }

  async #onUserReplaced(isPreviousUser: boolean): Promise<void> {
    await this.#tryToLoadUser()
    if (isPreviousUser) this.services.events.send('PreviousUserRestored', {})
  }

  /**
   * Called in all windows of the app when a sign-in has stored its result. The server accepts each result
   * only once, so the window that has opened the sign-in goes first.
   */
  async #onSignInResult(): Promise<void> {
    if (this.services.preferences.get(verifierPreference) !== this.#ownVerifier) {
      await wait(otherWindowDelayMs)
      return this.#loadUserAndFinishSignIn()
    }
    // A pending attempt has read an older result, so it must end before the new one is processed.
    await this.#signInInProgress
    await this.#finishSignIn()
  }

  #finishSignIn(): Promise<void> {
    this.#signInInProgress ??= this.#processSignInResult().finally(() => (this.#signInInProgress = undefined))
    return this.#signInInProgress
  }

  async #processSignInResult(): Promise<void> {
    const { session, preferences } = this.services
    const result = preferences.get(signInResultPreference)
    if (result && 'error' in result) {
      preferences.remove(signInResultPreference)
      this.emit({ signInStatus: result.error === 'cancelled' ? 'initial' : 'error' })
    }
    const code = result && 'code' in result ? result.code : undefined
    if (!code && !session.hasPendingSignIn) return
    const verifier = preferences.get(verifierPreference)
    /** The user may have started another sign-in meanwhile. */
    const isLatest = () => preferences.get(verifierPreference) === verifier
    this.emit({ signInStatus: 'loading' })
    try {
      if (code) {
        await session.signIn(code, verifier)
        if (isLatest()) {
          preferences.remove(signInResultPreference)
          preferences.remove(verifierPreference)
        }
      }
      await this.#mergeProfiles()
    } catch (error) {
      // Network errors are retried when the server is reachable again. An error response is final.
      const isFinal = !(error instanceof ApiError) || error.kind === 'refused'
      if (isFinal && isLatest()) preferences.remove(signInResultPreference)
      // Without a code, the app has only retried an interrupted sign-in, whose error the user already knows.
      this.emit({ signInStatus: code || isFinal ? 'error' : 'initial' })
      throwUnlessApiError(error)
    }
  }

  /** Merges the current user's data into the signed-in user's, and then switches to the signed-in user. */
  async #mergeProfiles(): Promise<void> {
    const { api, session, preferences, events, analytics } = this.services
    const { userId: from } = this.state
    let userId = ''
    let pocket = 0
    await session.completeSignIn(async (sourceToken, targetToken) => {
      const { merge_profiles } = await api.request(MergeProfiles, { sourceToken, targetToken })
      userId = merge_profiles?.target_user?.id ?? ''
      pocket = Number(merge_profiles?.target_user?.merged)
      if (!userId) throw new ApiError('The response contains no user', 'refused')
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
    if (pocket) events.send('PileMovedToPocket', { pocket })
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

  /** Switches to a new anonymous user. The current session is kept until there is a new one. */
  async #signOut(beforeSignOut: () => Promise<void>): Promise<void> {
    const { session, preferences, analytics } = this.services
    this.emit({ signOutStatus: 'loading' })
    analytics.flushAnalytics()
    try {
      await beforeSignOut()
      const { uid = '' } = session
      // The account id is stored first, because `switchToAnonymous` may fail after the account was deleted.
      // The next request then creates a new user, and `#reportSignOut` needs the id of the old account.
      this.#signedOutUid = uid
      preferences.set(signedOutUidPreference, uid)
      await session.switchToAnonymous()
      await this.#loadUser()
    } catch (error) {
      this.emit({ signOutStatus: 'error' })
      throwUnlessApiError(error)
    }
  }

  /**
   * Reports the sign-out to analytics and sends `AccountChanged`. Must run before `UserChanged`, which loads
   * the new user's data.
   */
  #reportSignOut(uid: string, userId: string): void {
    const { session, preferences, events, analytics } = this.services
    this.#signedOutUid = ''
    preferences.remove(signedOutUidPreference)
    const newUser = this.state
    const { uid: newUid = '' } = session
    analytics.logAnalyticsEvent('user_profile_logout', {
      cur_firebase_uid: uid,
      new_firebase_uid: newUid,
      cur_stavlin_uid: userId,
      new_stavlin_uid: newUser.userId,
    })
    analytics.resetAnalyticsUser()
    analytics.logAnalyticsEvent('user_profile_init_after_logout', {
      prev_firebase_uid: uid,
      cur_firebase_uid: newUid,
      prev_stavlin_uid: userId,
      cur_stavlin_uid: newUser.userId,
      is_anonymous: String(newUser.isAnonymous),
    })
    this.emit({ signOutStatus: 'success' })
    events.send('AccountChanged', { signedOut: true })
  }

  /** If this fails, the app continues with the stored user. */
  async #tryToLoadUser(): Promise<void> {
    await this.#loadUser().catch(throwUnlessApiError)
  }

  async #loadUser(): Promise<void> {
    const { api, session, preferences, events } = this.services
    const { userId: from } = this.state
    const countryCode = deviceCountryCode()
    const { get_or_create_user } = await api.request(GetOrCreateUserProfileMinimal, { countryCode })
    const userId = get_or_create_user?.user?.id
    if (!userId) throw new ApiError('The response contains no user', 'refused')

    // The user may have changed while the request was pending.
    if (from !== this.state.userId) return
    const isNew = userId !== from
    preferences.set(userIdPreference, userId)
    this.emit({ userId, isAnonymous: !session.provider })
    if (isNew && this.#signedOutUid) this.#reportSignOut(this.#signedOutUid, from)
    this.#reportUser()
    // If a sign-in is still pending, the server has merged the users already, and only the response to
    // `MergeProfiles` was lost.
    if (isNew && from && session.hasPendingSignIn) events.send('ProfilesMerged', { from, to: userId })
    // `UserChanged` makes the app reload all user data. While the app is starting, there is none to reload.
    if (isNew && this.state.accessStatus === 'authorized') events.send('UserChanged', {})
  }
}
