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
    /** The signed-in user's own one. */
    readonly profile: UserProfileBloc
  }
}

declare module '../../core/events' {
  interface AppEvents {
    /** The user has another name, picture or country. */
    ProfileChanged: { user: UserProfile }
  }
}

interface UserProfileState {
  /** Of the newest load; a failed one keeps the user that was known. */
  readonly status: LoadStatus
  readonly user: UserProfile | null
  /**
   * `refused`: no name could be this one. `barred`: the user may not choose any. `failed`: it is not known, and asked
   * again when the server is back.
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
  /** How much of a new picture has left, when that takes its time; null when there is nothing to wait for. */
  readonly sentPercent: number | null
  /** Somebody without an account has made something that could be lost with the device. */
  readonly isSignInAdvised: boolean
  readonly hasNewPuzzles: boolean
}

const signInAdviceEvents = [
  'PartsChanged',
  'IdeaFavoriteChanged',
  'UserCraftsChanged',
  'PuzzleProgressChanged',
  'FollowChanged',
] as const

/** In milliseconds, from the last key to the question whether a name is free. */
const usernameDebounceMs = 1000

/** Who the user is for others, wherever the app shows or changes it. */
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
  readonly #newestName = this.createLatestGuard()
  #typedName = ''
  /** The user types no further. */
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
    for (const change of signInAdviceEvents) this.onClose(events.on(change, () => this.#adviseSignIn()))
  }

  /** The user may have another name on another phone. Nobody has asked: should it fail, the next time will do. */
  async checkOtherDevices(): Promise<void> {
    const before = this.state.user
    if (!before) return
    const response = await this.#fetchUser().catch(throwUnlessApiError)
    // What was changed here meanwhile is newer.
    if (!response || this.state.user !== before) return
    const user = toUserProfile(response)
    if (isEqual(user, before)) return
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

  /** The field has the user's own name again: nothing is wrong with that, whatever was typed before. */
  resetUsernameStatus(): void {
    if (this.state.usernameStatus !== 'checking') this.emit({ usernameStatus: 'initial' })
  }

  /** To be called with every key. */
  async usernameTyped(username: string): Promise<void> {
    const isNewest = this.#newestName()
    this.#typedName = username
    this.emit({ usernameStatus: username ? 'checking' : 'empty' })
    if (!username) return
    await Promise.race([
      wait(usernameDebounceMs),
      new Promise<void>((resolve) => (this.#skipDebounce = resolve)),
    ])
    if (!isNewest()) return
    const usernameStatus = await this.#save({ username }).then(() => 'saved' as const, usernameStatusOf)
    if (isNewest()) this.emit({ usernameStatus })
  }

  /** Gives whether the name that was typed last holds, as soon as that is known: nothing more is typed. */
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
      await this.#save({ countryCode }, { isIdempotent: true })
    } catch (error) {
      const current = this.state.user
      if (current?.countryCode === countryCode)
        this.emit({ user: { ...current, countryCode: user.countryCode } })
      throw error
    }
  }

  /** `picture`: it may still be on its way out of a large photo; null takes away the one there is. */
  async updatePicture(picture: Promise<Blob> | null): Promise<void> {
    this.emit({ isPictureUpdating: true })
    try {
      const photo = (await picture) ?? undefined
      const onUploadProgress = (sentPercent: number | null) => this.emit({ sentPercent })
      await (photo
        ? this.#save({ profilePicture: photoPlaceholder }, { photo, onUploadProgress })
        : this.#save({ profilePicture: '' }, { isIdempotent: true }))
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
    return this.#enqueue(async () => {
      const { api, events } = this.services
      const variables = { ...changes, recreateAvatar: false, validateOnly: false }
      const { update_user_profile } = await api.request(UpdateUserProfile, variables, options)
      if (!update_user_profile?.user) throw new ApiError('The server returned no user', 'refused')
      const user = toUserProfile(update_user_profile.user)
      if (user.id === this.state.user?.id) this.emit({ user })
      events.send('ProfileChanged', { user })
    })
  }

  #userChanged(): void {
    this.#newestName.invalidate()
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
