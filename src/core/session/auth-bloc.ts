import { deviceCountryCode } from '../../platform/device'
import { ApiError, throwUnlessApiError } from '../api/api'
import type { LoadStatus } from '../models/load-status'
import type { Use } from '../services'
import { StateHolder } from '../state-holder'
import { textPreference } from '../storage/preferences'
import { DeleteAccount, GetOrCreateUserProfileMinimal } from './operations.generated'
import type { Session } from './session'

declare module '../events' {
  interface AppEvents {
    /** The app now belongs to another user: reload what is theirs. */
    UserChanged: object
    AccountChanged: { signedOut: boolean }
    AuthFlowReset: object
    SignInFlowFinished: object
  }
}

export interface AuthState {
  /** The app shows its content once this is `authorized`. */
  readonly accessStatus: 'initial' | 'authorized'
  /** The id of the account that signs in. */
  readonly authUid: string
  /** The id under which others know the user; empty until the server was reached for the first time. */
  readonly userId: string
  readonly isAnonymous: boolean
  /** Of signing out and deleting the account. */
  readonly leaveStatus: LoadStatus
}

export interface AuthServices extends Use<'api' | 'preferences' | 'events' | 'analytics'> {
  readonly session: Session
}

/** In milliseconds. */
const longestWait = 3000

export const userIdPreference = textPreference('userIdKey')

/** Who uses the app: somebody anonymous from the first start on, kept over restarts. */
export class AuthBloc extends StateHolder<AuthState> {
  readonly #services: AuthServices

  constructor(services: AuthServices) {
    super({
      accessStatus: 'initial',
      authUid: services.session.uid ?? '',
      userId: services.preferences.get(userIdPreference),
      isAnonymous: true,
      leaveStatus: 'initial',
    })
    this.#services = services
    services.session.onReplaced = () => void this.#tryToLoadUser()
    this.onClose(services.events.on('ConnectionRestored', () => void this.#tryToLoadUser()))
  }

  /**
   * A known user gets in at once. A new one waits until the server knows them, but not for long: without it the
   * app works too, and the first request that gets through signs them in.
   */
  async initUserRequested(): Promise<void> {
    const loaded = this.#tryToLoadUser()
    const isNew = !this.state.userId
    if (isNew) await Promise.race([loaded, new Promise((resolve) => setTimeout(resolve, longestWait))])
    this.emit({ accessStatus: 'authorized' })
  }

  async signOutRequested(): Promise<void> {
    await this.#leave(async () => {})
  }

  async deleteAccountRequested(): Promise<void> {
    await this.#leave(async () => {
      const { delete_account } = await this.#services.api.request(DeleteAccount, {})
      if (!delete_account?.success) throw new ApiError('The account was not deleted', 'refused')
      // The user is gone for good now; an account that stays behind without one harms nobody.
      await this.#services.session.deleteAccount().catch(() => {})
    })
  }

  /** Nothing is given up before the next user is there. */
  async #leave(beforeLeaving: () => Promise<void>): Promise<void> {
    const { session } = this.#services
    const { authUid, userId } = this.state
    this.emit({ leaveStatus: 'loading' })
    try {
      await beforeLeaving()
      await session.startAnew()
      await this.#loadUser(() => this.#left({ authUid, userId }))
    } catch (error) {
      this.emit({ leaveStatus: 'error' })
      throwUnlessApiError(error)
    }
  }

  /** The new user is known, and nobody has heard of them yet: first all learn that the old one has gone. */
  #left({ authUid, userId }: Pick<AuthState, 'authUid' | 'userId'>): void {
    const { events, analytics } = this.#services
    const now = this.state
    analytics.logAnalyticsEvent('user_profile_logout', {
      cur_firebase_uid: authUid,
      new_firebase_uid: now.authUid,
      cur_stavlin_uid: userId,
      new_stavlin_uid: now.userId,
    })
    analytics.resetAnalyticsUser()
    analytics.logAnalyticsEvent('user_profile_init_after_logout', {
      prev_firebase_uid: authUid,
      cur_firebase_uid: now.authUid,
      prev_stavlin_uid: userId,
      cur_stavlin_uid: now.userId,
      is_anonymous: String(now.isAnonymous),
    })
    this.emit({ leaveStatus: 'success' })
    events.send('AuthFlowReset', {})
    events.send('AccountChanged', { signedOut: true })
    events.send('SignInFlowFinished', {})
  }

  /** Until it succeeds the app goes on with what it knows of the user. */
  async #tryToLoadUser(): Promise<void> {
    await this.#loadUser().catch(throwUnlessApiError)
  }

  async #loadUser(beforeItIsTold = () => {}): Promise<void> {
    const { api, session, preferences, events, analytics } = this.#services
    const countryCode = deviceCountryCode()
    const { get_or_create_user } = await api.request(GetOrCreateUserProfileMinimal, { countryCode })
    const userId = get_or_create_user?.user?.id
    if (!userId) throw new ApiError('The server named no user', 'refused')

    const isNew = userId !== this.state.userId
    preferences.set(userIdPreference, userId)
    this.emit({ userId, authUid: session.uid ?? '' })
    beforeItIsTold()
    analytics.setAnalyticsUserProperties({
      stavlin_user_id: userId,
      firebase_uid: this.state.authUid,
      email: 'none',
      user_logged_in: 'None',
    })
    // Before anybody is in, there is nothing that could be theirs.
    if (isNew && this.state.accessStatus === 'authorized') events.send('UserChanged', {})
  }
}
