import { LoadingHolder } from '../../../core/loading-holder'
import type { LoadStatus } from '../../../core/models/load-status'
import type { UserProfile } from '../../../core/models/user-profile'
import { isFirstPageShown, onFirstPageShown, onTabShown } from '../../../core/navigation/tab-shown'
import type { PickServices } from '../../../core/services'
import { webUrl } from '../../../core/settings/app-config'
import { fetchUser } from './api'
import { ProfileContentBloc, type ContentServices } from './content-bloc'
import type { ProfileArguments } from '..'
import { RankBloc } from './rank-bloc'

interface ProfilePageState {
  readonly status: LoadStatus
  readonly user: UserProfile | null
  /** Username, if `user` is null because the signed-in user has blocked them. */
  readonly blockedName?: string | null
}

type ProfilePageServices = ContentServices &
  PickServices<'navigator' | 'config' | 'status' | 'userParts' | 'abuseReports'>

/** State of a profile page: the profile tab of the signed-in user, or a page about any user. */
export class ProfilePageBloc extends LoadingHolder<ProfilePageState> {
  /** Whether this is the profile tab. */
  readonly isOwn: boolean
  /** Set only on the profile tab. */
  readonly rank: RankBloc | undefined
  readonly services: ProfilePageServices
  readonly #args: ProfileArguments
  readonly #load = this.createLoader({
    request: () => fetchUser(this.services.api, this.#args),
    onSuccess: ({ user, blockedName }) => {
      if (user) return this.#showUser({ status: 'success', user })
      const userId = this.#args.userId ?? this.state.user?.id
      this.emit({ status: 'gone', user: null, blockedName })
      // Also removes the user from lists on other pages, such as the list of followers.
      if (userId) this.services.events.send('UserHidden', { userId })
    },
    onStatus: (status) => this.emit({ status }),
  })
  #content: ProfileContentBloc | undefined
  #isReportPending = false

  constructor(services: ProfilePageServices, args: ProfileArguments) {
    super(services.events, { status: 'loading', user: null })
    this.services = services
    this.#args = args
    this.isOwn = !args.userId && !args.username
    this.onClose(() => this.#content?.close())
    const { profile, events, navigator, status } = services
    if (this.isOwn) {
      const rank = (this.rank = new RankBloc(services))
      this.onClose(() => rank.close())
      const showOwnUser = () => this.#showUser(profile.state)
      showOwnUser()
      const revalidateUser = () => {
        this.#revalidateFollowCounts()
        void profile.checkOtherDevices()
      }
      this.onClose(
        profile.subscribe(showOwnUser),
        onTabShown(navigator, 'profile', () => {
          this.#reportShown()
          this.#content?.revalidateAll()
        }),
        onFirstPageShown(navigator, 'profile', revalidateUser),
        status.onForeground(() => {
          if (!isFirstPageShown(navigator.state, 'profile')) return
          revalidateUser()
          this.#content?.revalidateAll()
        }),
        events.on(
          'NotificationsChanged',
          ({ count }) => count === undefined && this.#revalidateFollowCounts(),
        ),
      )
      return
    }
    if (args.user) this.#showUser({ status: 'loading', user: args.user })
    this.onClose(events.on('UserChanged', () => void this.load()))
    // Own profiles can also be opened from a post or the leaderboard, and have a button to edit them.
    this.onClose(
      events.on('ProfileChanged', ({ user }) => user.id === this.state.user?.id && this.emit({ user })),
    )
    this.onClose(events.on('UserHidden', ({ userId }) => userId === this.state.user?.id && void this.load()))
    this.#reportShown()
    void this.load()
  }

  /** Content of the displayed user; set whenever `state.user` is. */
  get content(): ProfileContentBloc | undefined {
    return this.#content
  }

  load(): Promise<void> {
    return this.isOwn ? this.services.profile.load() : this.#load()
  }

  async retry(): Promise<void> {
    if (this.state.status === 'error') await this.load()
  }

  /** Public URL of this profile. */
  get link(): string {
    return webUrl(this.services.config, this.state.user?.username ?? '')
  }

  shareTapped(): void {
    this.#report('profile_share_tapped', {})
  }

  /** Reloads the follower counts, because other users may have followed or unfollowed this one. */
  #revalidateFollowCounts(): void {
    void this.#content?.followCounts.revalidate()
  }

  #showUser({ status, user }: ProfilePageState): void {
    if (user?.id !== this.#content?.userId) {
      this.#content?.close()
      const content = user ? new ProfileContentBloc(this.services, user.id, this.isOwn) : undefined
      this.#content = content
      for (const holder of content ? [content, content.followCounts] : [])
        holder.subscribe(() => this.#reportShown(false))
    }
    this.emit({ status, user })
    this.#reportShown(false)
  }

  /**
   * Reports a visit to analytics once all its properties are loaded. `isNewVisit`: false if the call only
   * checks whether a pending visit can be reported now.
   */
  #reportShown(isNewVisit = true): void {
    this.#isReportPending ||= isNewVisit
    if (
      !this.#isReportPending ||
      !this.state.user ||
      !this.#content?.state.data ||
      !this.#content.followCounts.state.data
    )
      return
    this.#isReportPending = false
    this.#report('profile_shown', {
      source: this.#args.source,
      logged_in: String(!this.state.user.isAnonymous),
    })
  }

  #report(event: 'profile_shown' | 'profile_share_tapped', properties: Record<string, string>): void {
    const { user } = this.state
    const counts = this.#content?.state.data
    const followCounts = this.#content?.followCounts.state.data
    this.services.analytics.logAnalyticsEvent(event, {
      ...properties,
      type: user?.isCurrentUser ? 'my' : 'other',
      photos_count: counts?.photos ?? 0,
      puzzles_count: counts?.puzzles ?? 0,
      ideas_count: counts?.ideas ?? 0,
      user_id: user?.id ?? '',
      user_name: user?.username ?? '',
      followers_count: followCounts?.followers ?? 0,
      following_count: followCounts?.followings ?? 0,
    })
  }
}
