import { throwUnlessApiError } from '../../../core/api/api'
import type { UserCraft } from '../../../core/models/user-craft'
import type { PagedListBloc } from '../../../core/paged-list-bloc'
import type { PickServices } from '../../../core/services'
import { StateHolder } from '../../../core/state-holder'
import { wait } from '../../../core/wait'
import { GetUserUnviewedNotificationsCount } from '../news/operations.generated'
import { fetchNews, likedPostsIn } from '../news/news-bloc'
import type { PostPredicate } from '../post/observe-posts'
import type { PostServices } from '../post/post-actions'
import { createPostList } from '../post/post-list'
import { fetchFeed } from '../post/posts-api'

interface FeedState {
  /** Number of notifications that the user hasn't viewed yet. */
  readonly unviewedCount: number
  /** Ids of the posts whose cards are playing the exit animation, after which they are removed. */
  readonly removingIds: readonly string[]
}

/** Duration of the exit animation: the card fades out, then its space collapses. */
const removalMs = 600
/** Maximum number of posts that `checkOtherDevices` updates. Few users scroll past that many. */
const maxRefreshedPosts = 60

export class FeedBloc extends StateHolder<FeedState> {
  readonly posts: PagedListBloc<UserCraft>
  readonly #latestCount = this.createLatestGuard()

  constructor(readonly services: PostServices & PickServices<'analytics' | 'remoteConfig'>) {
    super({ unviewedCount: 0, removingIds: [] })
    const { events } = services
    this.posts = createPostList(
      services,
      (cursor) =>
        fetchFeed(services, cursor).catch((error: unknown) => {
          services.analytics.logAnalyticsEvent('media_feed_error', { error: String(error) })
          throw error
        }),
      (isHidden) => void this.#remove(isHidden),
    )
    this.onClose(() => this.posts.close())
    this.onClose(
      events.on('UserCraftsChanged', ({ isDeleted }) => {
        // Keeps the scroll position, because the user returns to the feed after posting a photo.
        if (!isDeleted) void this.posts.refreshInPlace()
      }),
    )
    this.onClose(
      // Notifications about a blocked or deleted user disappear, so the number for the badge is loaded again.
      events.on('UserHidden', () => void this.countUnviewed()),
      events.on('NotificationsChanged', ({ count }) => {
        if (count === undefined) void this.countUnviewed()
        else this.#setUnviewedCount(count)
      }),
      events.on('UserChanged', () => {
        this.#setUnviewedCount(0)
        void this.countUnviewed()
      }),
    )
  }

  tabShown(): void {
    this.services.analytics.logAnalyticsEvent('media_feed_shown')
    void this.checkOtherDevices()
  }

  /**
   * Updates the likes of the loaded posts, which may have changed on other devices. New posts appear only
   * after a refresh.
   */
  async checkOtherDevices(): Promise<void> {
    void this.countUnviewed()
    const count = Math.min(this.posts.state.items.length, maxRefreshedPosts)
    if (!count) return
    // A background update: errors are ignored, because the next call tries again.
    const page = await fetchFeed(this.services, '', count).catch(throwUnlessApiError)
    if (page) this.services.events.send('CraftsUpdated', { posts: page.items })
  }

  async refresh(): Promise<void> {
    await Promise.all([this.posts.refresh(), this.countUnviewed()])
  }

  /**
   * Loads the number of unviewed notifications for the badge. If the request fails, the last number stays.
   */
  async countUnviewed(): Promise<void> {
    const { api, events } = this.services
    const isLatest = this.#latestCount()
    const response = await api.request(GetUserUnviewedNotificationsCount, {}).catch(throwUnlessApiError)
    const unviewedCount = response?.get_or_create_user?.user?.unviewed_notifications_count
    if (!isLatest() || typeof unviewedCount !== 'number') return
    const hasIncreased = unviewedCount > this.state.unviewedCount
    this.emit({ unviewedCount })
    if (!hasIncreased || !this.posts.state.items.length) return
    // Most new notifications are about likes, so the like counts of the user's photos are updated on all
    // pages.
    const news = await fetchNews(api).catch(throwUnlessApiError)
    if (news) events.send('CraftsUpdated', { posts: likedPostsIn(news.items) })
  }

  /** Sets the number and discards a pending request for it, whose response would be outdated. */
  #setUnviewedCount(unviewedCount: number): void {
    this.#latestCount.invalidate()
    this.emit({ unviewedCount })
  }

  async #remove(isHidden: PostPredicate): Promise<void> {
    const hiddenIds = this.posts.state.items.filter(isHidden).map(({ id }) => id)
    this.emit({ removingIds: [...this.state.removingIds, ...hiddenIds] })
    await wait(removalMs)
    this.posts.changeItems((posts) => posts.filter((post) => !isHidden(post)))
    this.emit({ removingIds: this.state.removingIds.filter((id) => !hiddenIds.includes(id)) })
  }
}
