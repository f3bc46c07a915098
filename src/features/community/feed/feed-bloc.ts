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
  /** Of what others did with the user's builds. */
  readonly unviewedCount: number
  /** Ids of posts on their way out. */
  readonly removingIds: readonly string[]
}

/** In milliseconds: a post fades, then its place closes. */
const removalMs = 600
/** How many posts are looked at again: few people are further down. */
const maxRefreshedPosts = 60

export class FeedBloc extends StateHolder<FeedState> {
  readonly posts: PagedListBloc<UserCraft>
  readonly #newestCount = this.createLatestGuard()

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
        // Whoever comes back from building finds the place again that led there.
        if (!isDeleted) void this.posts.refreshInPlace()
      }),
    )
    this.onClose(
      // Nor is there any news of them.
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

  /** Hearts may have come and gone, also the user's own on another phone. New posts wait until the feed is refreshed. */
  async checkOtherDevices(): Promise<void> {
    void this.countUnviewed()
    const count = Math.min(this.posts.state.items.length, maxRefreshedPosts)
    if (!count) return
    // Nobody waits for it: should it fail, the next time will do.
    const page = await fetchFeed(this.services, '', count).catch(throwUnlessApiError)
    if (page) this.services.events.send('CraftsUpdated', { posts: page.items })
  }

  async refresh(): Promise<void> {
    await Promise.all([this.posts.refresh(), this.countUnviewed()])
  }

  /** When the server can't say, the last number stays. */
  async countUnviewed(): Promise<void> {
    const { api, events } = this.services
    const isNewest = this.#newestCount()
    const response = await api.request(GetUserUnviewedNotificationsCount, {}).catch(throwUnlessApiError)
    const unviewedCount = response?.get_or_create_user?.user?.unviewed_notifications_count
    if (!isNewest() || typeof unviewedCount !== 'number') return
    const hasIncreased = unviewedCount > this.state.unviewedCount
    this.emit({ unviewedCount })
    if (!hasIncreased || !this.posts.state.items.length) return
    // Mostly likes: the photos show them, wherever they are.
    const news = await fetchNews(api).catch(throwUnlessApiError)
    if (news) events.send('CraftsUpdated', { posts: likedPostsIn(news.items) })
  }

  /** An answer that is still on its way knows less. */
  #setUnviewedCount(unviewedCount: number): void {
    this.#newestCount.invalidate()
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
