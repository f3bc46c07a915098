import { userCounters } from '../../../core/analytics/user-counters'
import type { GetActivityFeedQuery } from '../../../core/api/types.generated'
import { type Api, throwUnlessApiError } from '../../../core/api/api'
import { cardWidthPx } from '../../../core/models/image'
import { toUserCraft, type UserCraft } from '../../../core/models/user-craft'
import { toUserProfile, type UserProfile } from '../../../core/models/user-profile'
import { type ListPage, PagedListBloc, toListPage } from '../../../core/paged-list-bloc'
import type { PickServices } from '../../../core/services'
import { observePosts } from '../post/observe-posts'
import { BulkNotifications, GetActivityFeed } from './operations.generated'

export type NewsSection = 'today' | 'thisWeek' | 'thisMonth' | 'earlier'

/**
 * An entry of the page "What's new": another user has liked a photo of the user or started to follow them.
 */
export interface NewsItem {
  readonly id: string
  readonly user: UserProfile
  /** The liked photo; null for a new follower. */
  readonly post: UserCraft | null
  /** The section when the item was loaded. */
  readonly section: NewsSection
}

type NewsServices = PickServices<'api' | 'events' | 'preferences'>
type Activity = NonNullable<GetActivityFeedQuery['rbr_activity_feed']>['edges'][number]

const firstKey = '0'

/** The user's notifications within the app. Push messages are handled by `PushNotificationBloc`. */
export class NewsBloc extends PagedListBloc<NewsItem> {
  constructor(
    private readonly services: NewsServices,
    private readonly clearNotifications: () => Promise<void>,
  ) {
    const { events, preferences } = services
    super({
      firstKey,
      idOf: ({ id }) => id,
      events,
      load: async (cursor) => {
        const page = await fetchNews(services.api, cursor)
        events.send('CraftsUpdated', { posts: likedPostsIn(page.items) })
        if (cursor === firstKey && page.totalCount)
          preferences.set(userCounters.user_likes_count, page.totalCount)
        return page
      },
    })
    this.onClose(observePosts(events, { hide: () => void this.refreshInPlace() }))
  }

  /** Returns the section that starts with this item, or null if the item continues the previous section. */
  sectionStartingAt(index: number): NewsSection | null {
    const { items } = this.state
    const section = items[index]?.section ?? null
    return items[index - 1]?.section === section ? null : section
  }

  /** Called whenever the page becomes visible. Reloads the notifications and marks them as viewed. */
  async pageShown(): Promise<void> {
    const { api, events } = this.services
    void this.revalidate()
    try {
      await Promise.all([
        this.clearNotifications(),
        api.request(BulkNotifications, { recreateAvatar: false }),
      ])
      events.send('NotificationsChanged', { count: 0 })
    } catch (error) {
      // The notifications stay unviewed, so the badge keeps its number.
      throwUnlessApiError(error)
    }
  }
}

/** Returns the newest notifications if no `cursor` is given. */
export async function fetchNews(api: Api, cursor = firstKey): Promise<ListPage<NewsItem>> {
  const variables = { cursor, limit: 16, recreateAvatar: false, width: cardWidthPx }
  const { rbr_activity_feed: feed } = await api.request(GetActivityFeed, variables)
  const page = toListPage(feed, toNewsItem)
  return { ...page, items: page.items.flatMap((item) => item ?? []) }
}

/** Returns the user's photos that the notifications are about. */
export function likedPostsIn(news: readonly NewsItem[]): readonly UserCraft[] {
  return news.flatMap(({ post }) => post ?? [])
}

/** Returns null for kinds of notifications that this version of the app doesn't know. */
function toNewsItem(activity: NonNullable<Activity>): NewsItem | null {
  const isLike = activity.__typename === 'POMLikeNotification'
  if (!isLike && activity.__typename !== 'POMFollowNotification') return null
  return {
    id: activity.id,
    user: toUserProfile(isLike ? activity.user : activity.follower),
    post: isLike ? toUserCraft(activity.craft) : null,
    section: sectionOf(new Date(activity.occurred_at), new Date()),
  }
}

/** Compares calendar days in the user's time zone. */
export function sectionOf(date: Date, now: Date): NewsSection {
  const days = Math.round((startOfDay(now) - startOfDay(date)) / 86_400_000)
  if (days <= 0) return 'today'
  if (days < 7) return 'thisWeek'
  return days < 30 ? 'thisMonth' : 'earlier'
}

function startOfDay(date: Date): number {
  return new Date(date.getFullYear(), date.getMonth(), date.getDate()).getTime()
}
