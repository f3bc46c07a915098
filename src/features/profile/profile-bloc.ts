import {
  ApiError,
  isForbidden,
  photoPlaceholder,
  type RequestOptions,
  throwUnlessApiError,
} from '../../core/api/api'
import type { UpdateUserProfileMutationVariables } from '../../core/api/types.generated'
import { createSerialQueue } from '../../core/serial-queue'
import { isEqual } from '../../core/is-equal'
import { LoadingHolder } from '../../core/loading-holder'
import type { LoadStatus } from '../../core/models/load-status'
import { toUserProfile, type UserProfile } from '../../core/models/user-profile'
import type { PickServices } from '../../core/services'
import { GetOrCreateUserProfile } from '../../core/session/operations.generated'
import { wait } from '../../core/wait'
import { deviceCountryCode } from '../../platform/device'
import { UpdateUserProfile } from './operations.generated'

declare module '../../core/services' {
  interface AppServices {
    /** Profile of the signed-in user. */
    readonly profile: UserProfileBloc
  }
}

declare module '../../core/events' {
  interface AppEvents {
    /** Sent after the signed-in user has changed their username, picture or country. */
    ProfileChanged: { user: UserProfile }
  }
}

interface UserProfileState {
  /** Status of the latest request. If it fails, `user` stays. */
  readonly status: LoadStatus
  readonly user: UserProfile | null
  /**
   * `invalid`: the name breaks the rules for usernames. `forbidden`: the operator has blocked this user from
   * publishing. `failed`: saving is retried when the server is back.
   */
  readonly usernameStatus:
    | 'initial'
    | 'checking'
    | 'saved'
    | 'empty'
    | 'taken'
    | 'invalid'
    | 'forbidden'
    | 'failed'
  readonly isPictureUpdating: boolean
  /** Percentage of a new picture that is uploaded; null unless the upload is slow. */
  readonly sentPercent: number | null
  /** Whether an anonymous user has created something that would be lost with the device. */
  readonly isSignInAdvised: boolean
  readonly hasNewPuzzles: boolean
}

const signInAdviceEvents = [
  'PartsChanged',
  'IdeaFavoriteChanged',
  'UserCraftsChanged',
  'PuzzleProgressChanged',
] as const

/** Delay between the last keystroke and the request that saves the username. */
const usernameDebounceMs = 1000

/** The public profile of the signed-in user, shared by all pages that show or edit it. */
export class UserProfileBloc extends LoadingHolder<UserProfileState> {
  readonly load = this.createLoader({
    request: () => this.#fetchUser(),
    onSuccess: (user) => {
      this.emit({ status: 'success', user: toUserProfile(user) })
      const count = user.unviewed_notifications_count ?? undefined
      this.services.events.send('NotificationsChanged', { count })
    },
    onStatus: (status) => this.emit({ status }),
  })
  readonly #latestName = this.createLatestGuard()
  #typedName = ''
  /** Ends the wait of `usernameTyped` for more keystrokes, so that the name is saved immediately. */
  #skipDebounce = () => {}
  readonly #enqueue = createSerialQueue()

  constructor(private readonly services: PickServices<'api' | 'events'>) {
    super(services.events, {
      status: 'initial',
      user: null,
      usernameStatus: 'initial',
      isPictureUpdating: false,
      sentPercent: null,
      isSignInAdvised: false,
      hasNewPuzzles: false,
    })
    const { events } = services
    this.onClose(
      events.on(
        'ConnectionRestored',
        () => this.state.usernameStatus === 'failed' && void this.usernameTyped(this.#typedName),
      ),
    )
    this.onClose(events.on('UserChanged', () => this.#userChanged()))
    this.onClose(events.on('SignOutStarted', ({ waitUntil }) => waitUntil(this.#enqueue(async () => {}))))
    for (const change of signInAdviceEvents) this.onClose(events.on(change, () => this.#adviseSignIn()))
    this.onClose(events.on('FollowChanged', ({ hasFailed }) => hasFailed || this.#adviseSignIn()))
  }

  /** Loads changes from the user's other devices. Errors are ignored, because the next call tries again. */
  async checkOtherDevices(): Promise<void> {
    const previousUser = this.state.user
    if (!previousUser) return
    const response = await this.#fetchUser().catch(throwUnlessApiError)
    // If the profile was changed on this device during the request, the response is outdated.
    if (!response || this.state.user !== previousUser) return
    const user = toUserProfile(response)
    if (isEqual(user, previousUser)) return
    this.emit({ user })
    this.services.events.send('ProfileChanged', { user })
  }

  async #fetchUser() {
    const variables = { countryCode: deviceCountryCode(), recreateAvatar: false }
    const { get_or_create_user } = await this.services.api.request(GetOrCreateUserProfile, variables)
    if (!get_or_create_user?.user) throw new ApiError('The server returned no user', 'refused')
    return get_or_create_user.user
  }

  async retry(): Promise<void> {
    if (this.state.status === 'error') await this.load()
  }

  /** Called when a username field is opened with the saved name: an earlier error no longer applies. */
  resetUsernameStatus(): void {
    if (this.state.usernameStatus !== 'checking') this.emit({ usernameStatus: 'initial' })
  }

  /** Called on every keystroke. Saves the username once the user stops typing. */
  async usernameTyped(username: string): Promise<void> {
    const isLatest = this.#latestName()
    this.#typedName = username
    this.emit({ usernameStatus: username ? 'checking' : 'empty' })
    if (!username) return
    await Promise.race([
      wait(usernameDebounceMs),
      new Promise<void>((resolve) => (this.#skipDebounce = resolve)),
    ])
    if (!isLatest()) return
    const usernameStatus = await this.#save({ username }).then(() => 'saved' as const, usernameStatusOf)
    if (isLatest()) this.emit({ usernameStatus })
  }

  /** Called when the user has finished typing. Returns whether the username is valid and saved. */
  confirmUsername(): Promise<boolean> {
    this.#skipDebounce()
    return new Promise((resolve) => {
      const check = () => {
        const { usernameStatus } = this.state
        if (usernameStatus === 'checking') return
        unsubscribe()
        resolve(usernameStatus === 'saved' || usernameStatus === 'initial')
      }
      const unsubscribe = this.subscribe(check)
      check()
    })
  }

  async updateCountry(countryCode: string): Promise<void> {
    const { user } = this.state
    if (!user) return
    this.emit({ user: { ...user, countryCode } })
    try {
      await this.#save({ countryCode }, { retryUnlessChanged: ['countryCode'] })
    } catch (error) {
      const current = this.state.user
      if (current?.countryCode === countryCode)
        this.emit({ user: { ...current, countryCode: user.countryCode } })
      throw error
    }
  }

  /** `picture`: a promise, because preparing a large photo takes a while; null removes the picture. */
  async updatePicture(picture: Promise<Blob> | null): Promise<void> {
    this.emit({ isPictureUpdating: true })
    try {
      const photo = (await picture) ?? undefined
      const onUploadProgress = (sentPercent: number | null) => this.emit({ sentPercent })
      await (photo
        ? this.#save({ profilePicture: photoPlaceholder }, { photo, onUploadProgress })
        : this.#save({ profilePicture: '' }, { retryUnlessChanged: ['profilePicture'] }))
    } finally {
      this.emit({ isPictureUpdating: false, sentPercent: null })
    }
  }

  dismissSignInAdvice(): void {
    this.emit({ isSignInAdvised: false })
  }

  setHasNewPuzzles(hasNewPuzzles: boolean): void {
    this.emit({ hasNewPuzzles })
  }

  #save(changes: UpdateUserProfileMutationVariables, options?: RequestOptions): Promise<void> {
    const userId = this.state.user?.id
    return this.#enqueue(async () => {
      const { api, events } = this.services
      // The user may have signed out while an earlier change was being saved.
      if (userId !== this.state.user?.id) throw new ApiError('The user has changed', 'refused')
      const variables = { ...changes, recreateAvatar: false, validateOnly: false }
      const { update_user_profile } = await api.request(UpdateUserProfile, variables, options)
      if (!update_user_profile?.user) throw new ApiError('The server returned no user', 'refused')
      const user = toUserProfile(update_user_profile.user)
      if (user.id === this.state.user?.id) this.emit({ user })
      events.send('ProfileChanged', { user })
    })
  }

  #userChanged(): void {
    this.#latestName.invalidate()
    this.emit({ user: null, usernameStatus: 'initial', isSignInAdvised: false, hasNewPuzzles: false })
    void this.load()
  }

  #adviseSignIn(): void {
    if (this.state.user?.isAnonymous) this.emit({ isSignInAdvised: true })
  }
}

function usernameStatusOf(error: unknown): 'taken' | 'invalid' | 'forbidden' | 'failed' {
  throwUnlessApiError(error)
  if (isForbidden(error)) return 'forbidden'
  if (error.code !== 'BAD_USER_INPUT') return 'failed'
  return error.message.includes('already exists') ? 'taken' : 'invalid'
}
