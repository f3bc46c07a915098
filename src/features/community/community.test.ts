import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ApiError } from '../../core/api/api'
import type { PomCraftBodyFragment } from '../../core/api/types.generated'
import { toUserCraft } from '../../core/models/user-craft'
import { toUserProfile } from '../../core/models/user-profile'
import type { PickServices } from '../../core/services'
import { failOffline, testServices } from '../../core/testing'
import { FeedBloc } from './feed/feed-bloc'
import { FollowCountsBloc } from './follow-lists/follow-counts-bloc'
import { FollowListsBloc } from './follow-lists/follow-lists-bloc'
import { Follows } from './follows'
import { Likes, displayedLikeCount } from './likes'
import { NewsBloc, sectionOf } from './news/news-bloc'
import {
  BulkNotifications,
  GetActivityFeed,
  GetUserUnviewedNotificationsCount,
} from './news/operations.generated'
import { GetAbuseTags, ToggleCraftLike, ToggleFollowUser } from './operations.generated'
import { GetAuthorPhotosCount, GetMediaFeed, GetPublicUserCraft } from './post/operations.generated'
import { GetUserFollowers, GetUserFollowings } from './follow-lists/operations.generated'
import type { PostServices } from './post/post-actions'
import { PostBloc } from './post/post-bloc'
import { createPostList } from './post/post-list'
import { watchReviews } from './post/watch-reviews'
import { AbuseReportService } from './report/abuse-reports'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const flushPromises = () => vi.advanceTimersByTimeAsync(0)
const lastPage = { hasNextPage: false, endCursor: '' }
const person = (id: string) => ({ id, username: id, is_following: false })

const craft = (id: string, author: string) => ({
  __typename: 'POMUserCraft' as const,
  id,
  created_at: '2026-05-01T09:30:00Z',
  like_count: 3,
  is_liked: false,
  review_status: 'APPROVED' as const,
  media: { main_image: null },
  buildable: { id: 'idea', name: 'Fox', type: 'pom_moc', media: { main_image: null } },
  author: person(author),
})

function createServices() {
  const services = testServices()
  const sounds = {
    playHapticFeedback() {},
    playSoundEffect() {},
  } as unknown as PickServices<'sounds'>['sounds']
  return { ...services, sounds }
}

test('a like shows immediately, and is reverted when saving it fails', async () => {
  const server = createServices()
  const likes = new Likes(server)
  const post = toUserCraft(craft('p1', 'mira') as unknown as PomCraftBodyFragment)
  const shown = () => {
    const isLiked = likes.isOn(post.id, post.isLiked)
    return [isLiked, displayedLikeCount(post, isLiked)]
  }
  const cachePatches: unknown[] = []
  server.mockOperation(ToggleCraftLike, (_variables, options) => {
    const response = { toggle_pom_craft_like: { liked: true } }
    cachePatches.push(options?.cachePatch?.(response as never))
    return response
  })
  const saved = likes.toggleLike(post, 'page', 'double_tap')
  expect(shown()).toEqual([true, 4])
  expect(await saved).toBe('saved')
  // Cached responses show the like too, even after a restart without a network.
  expect(cachePatches).toEqual([{ id: 'p1', is_liked: true, like_count: 4 }])

  server.mockOperation(ToggleCraftLike, failOffline)
  const failed = likes.toggleLike(post, 'page', 'like_tap')
  expect(shown()).toEqual([false, 3])
  expect(await failed).toBe('error')
  expect(shown()).toEqual([true, 4])
  // Analytics contains one event: removing a like on the post's own page is not reported.
  expect(server.tracked).toEqual([
    [
      'like_post_tapped',
      expect.objectContaining({ idea_type: 'pom_moc', likes_count: 3, type: 'double_tap' }),
    ],
  ])
})

test('hidden posts disappear from the feed after fading out', async () => {
  const server = createServices()
  const posts = [craft('p1', 'mira'), craft('p2', 'otto'), craft('p3', 'mira'), craft('p4', 'lea')]
  server.mockOperation(GetMediaFeed, () => ({
    media_feed: { totalCount: 4, pageInfo: lastPage, edges: posts },
  }))
  server.mockOperation(GetUserUnviewedNotificationsCount, failOffline)
  const feed = new FeedBloc({
    ...server,
    remoteConfig: { readExperimentVariation: () => '' },
  } as unknown as ConstructorParameters<typeof FeedBloc>[0])
  await feed.posts.loadMore()
  const ids = () => feed.posts.state.items.map(({ id }) => id)

  server.events.send('CraftHidden', { id: 'p4' })
  server.events.send('UserHidden', { userId: 'mira' })
  expect(feed.state.removingIds).toEqual(['p4', 'p1', 'p3'])
  expect(ids()).toHaveLength(4)
  await vi.advanceTimersByTimeAsync(600)
  expect(ids()).toEqual(['p2'])
  expect(feed.state.removingIds).toEqual([])
  expect(server.requestsOf(GetMediaFeed)[0]).toMatchObject({
    config_name: 'pom_mediafeed_ordered',
    limit: 15,
  })
})

test('likes from other devices update the open feed without moving its posts', async () => {
  const server = createServices()
  const remoteConfig = { readExperimentVariation: () => '' }
  const feed = new FeedBloc({ ...server, remoteConfig } as unknown as ConstructorParameters<
    typeof FeedBloc
  >[0])
  server.mockOperation(GetUserUnviewedNotificationsCount, failOffline)
  const mockFeed = (...edges: ReturnType<typeof craft>[]) =>
    server.mockOperation(GetMediaFeed, () => ({ media_feed: { totalCount: 2, pageInfo: lastPage, edges } }))
  const likes = () => feed.posts.state.items.map(({ id, isLiked, likeCount }) => [id, isLiked, likeCount])
  await feed.checkOtherDevices()
  expect(server.requestsOf(GetMediaFeed)).toEqual([])

  mockFeed({ ...craft('p1', 'mira'), is_liked: true }, craft('p2', 'otto'))
  await feed.posts.loadMore()
  mockFeed(craft('p3', 'lea'), { ...craft('p1', 'mira'), like_count: 2 })
  await feed.checkOtherDevices()
  expect(likes()).toEqual([
    ['p1', false, 2],
    ['p2', false, 3],
  ])
})

test('opening a deleted photo removes it from all lists', async () => {
  const server = createServices()
  const hidden: string[] = []
  server.events.on('CraftHidden', ({ id }) => hidden.push(id))
  server.mockOperation(GetPublicUserCraft, () => ({ user_craft: null }))
  const post = toUserCraft(craft('p1', 'mira') as unknown as PomCraftBodyFragment)
  const page = new PostBloc(server as unknown as PostServices, { id: 'p1', post })
  expect(page.state.data?.post).toBe(post)
  await flushPromises()
  expect([page.state, hidden]).toEqual([{ status: 'gone', data: null }, ['p1']])
})

test('a reloaded post is updated in every list, and each list keeps its own picture size', async () => {
  const server = createServices()
  const loadList = async (width: number) => {
    const list = createPostList(server, async () => {
      const post = toUserCraft(craft('p1', 'mira') as unknown as PomCraftBodyFragment)
      return {
        items: [{ ...post, imageUrl: `${width}` }],
        totalCount: 1,
        hasNextPage: false,
        nextPageKey: '',
      }
    })
    await list.loadMore()
    return list
  }
  const [small, large] = [await loadList(327), await loadList(768)]
  server.mockOperation(GetPublicUserCraft, () => ({ user_craft: { ...craft('p1', 'mira'), like_count: 7 } }))
  server.mockOperation(GetAuthorPhotosCount, failOffline)
  const page = new PostBloc(server as unknown as PostServices, { id: 'p1' })
  await flushPromises()
  for (const [{ state }, imageUrl] of [
    [small, '327'],
    [large, '768'],
  ] as const)
    expect(state.items).toMatchObject([{ likeCount: 7, imageUrl }])

  const [mira] = small.state.items.map(({ author }) => author!)
  server.events.send('ProfileChanged', { user: { ...mira!, username: 'owl' } })
  const shown = [small, large].map(({ state }) => state.items[0]).concat(page.state.data?.post)
  expect(shown.map((post) => post?.author?.username)).toEqual(['owl', 'owl', 'owl'])

  // The author has deleted the post, so the server rejects a like.
  server.mockOperation(ToggleCraftLike, () =>
    Promise.reject(new ApiError('It does not exist', 'refused', 'NOT_FOUND')),
  )
  server.mockOperation(GetPublicUserCraft, () => ({ user_craft: null }))
  expect(await new Likes(server).toggleLike(small.state.items[0]!, 'card', 'like_tap')).toBe('gone')
  await flushPromises()
  expect([small.state.items, large.state.items, page.state.status]).toEqual([[], [], 'gone'])
})

test('pending photos are polled until they are approved, but only while the app is visible', async () => {
  const server = createServices()
  const status = { state: { visibility: 'foreground' } }
  watchReviews({ ...server, status } as unknown as Parameters<typeof watchReviews>[0])
  let review_status: 'PENDING' | 'APPROVED' = 'PENDING'
  const author = { ...person('me'), is_current_user: true }
  const ownPost = () => ({ ...craft('p1', 'me'), author, review_status })
  server.mockOperation(GetPublicUserCraft, () => ({ user_craft: ownPost() }))
  const statuses: string[] = []
  server.events.on('CraftsUpdated', ({ posts }) => statuses.push(posts[0]!.reviewStatus))
  const requestCount = () => server.requestsOf(GetPublicUserCraft).length
  server.events.send('CraftsUpdated', { posts: [toUserCraft(ownPost() as unknown as PomCraftBodyFragment)] })

  await vi.advanceTimersByTimeAsync(5_000)
  expect(requestCount()).toBe(1)
  status.state.visibility = 'background'
  await vi.advanceTimersByTimeAsync(60_000)
  expect(requestCount()).toBe(1)
  status.state.visibility = 'foreground'
  review_status = 'APPROVED'
  await vi.advanceTimersByTimeAsync(600_000)
  expect([requestCount(), statuses]).toEqual([2, ['PENDING', 'PENDING', 'APPROVED']])
})

test('the number of new notifications stays when the server is unreachable', async () => {
  const server = createServices()
  const feed = new FeedBloc(server as unknown as ConstructorParameters<typeof FeedBloc>[0])
  server.mockOperation(GetUserUnviewedNotificationsCount, () => ({
    get_or_create_user: { user: { unviewed_notifications_count: 7 } },
  }))
  server.events.send('NotificationsChanged', {})
  await flushPromises()
  expect(feed.state.unviewedCount).toBe(7)
  server.mockOperation(GetUserUnviewedNotificationsCount, failOffline)
  server.events.send('NotificationsChanged', {})
  await flushPromises()
  expect(feed.state.unviewedCount).toBe(7)

  // Marking the notifications as viewed fails, so the badge keeps its number.
  const news = new NewsBloc(server, async () => {})
  server.mockOperation(BulkNotifications, failOffline)
  await news.pageShown()
  expect(feed.state.unviewedCount).toBe(7)
  server.mockOperation(BulkNotifications, () => ({ bulk_view_craft_likes: { user: {} } }))
  await news.pageShown()
  expect(feed.state.unviewedCount).toBe(0)
})

const noon = new Date(2026, 4, 20, 12)

test.each([
  ['a minute ago', new Date(2026, 4, 20, 11, 59), 'today'],
  ['just after midnight', new Date(2026, 4, 20, 0, 1), 'today'],
  ['just before midnight', new Date(2026, 4, 19, 23, 59), 'thisWeek'],
  ['six days ago', new Date(2026, 4, 14), 'thisWeek'],
  ['seven days ago', new Date(2026, 4, 13, 23), 'thisMonth'],
  ['thirty days ago', new Date(2026, 3, 20, 23), 'earlier'],
  ['a clock that is ahead', new Date(2026, 4, 21, 1), 'today'],
])('a notification from %s is in the right section', (_time, date, section) => {
  expect(sectionOf(date, noon)).toBe(section)
})

test('a section that continues on the next page has only one title', async () => {
  vi.setSystemTime(noon)
  const server = createServices()
  const like = (id: string, at: Date) => ({
    __typename: 'POMLikeNotification' as const,
    id,
    occurred_at: at.toISOString(),
    user: person('mira'),
    craft: craft('p1', 'me'),
  })
  const yesterday = new Date(2026, 4, 19)
  const pages = {
    '0': [like('a1', noon), like('a2', yesterday)],
    next: [like('a3', yesterday), { __typename: 'POMSomethingNew' }, like('a4', new Date(2026, 4, 1))],
  }
  server.mockOperation(GetActivityFeed, ({ cursor }) => ({
    rbr_activity_feed: {
      totalCount: 5,
      pageInfo: { hasNextPage: cursor === '0', endCursor: 'next' },
      edges: pages[cursor as keyof typeof pages] as never,
    },
  }))
  const news = new NewsBloc(server, async () => {})
  await news.loadMore()
  await news.loadMore()
  expect(news.state.items.map(({ id }, index) => [id, news.sectionStartingAt(index)])).toEqual([
    ['a1', 'today'],
    ['a2', 'thisWeek'],
    ['a3', null],
    ['a4', 'thisMonth'],
  ])
  expect(server.storedPreferences.get('userLikeCountKey')).toBe('5')
})

test('a follow changes both counts immediately, and is reverted when saving it fails', async () => {
  const server = createServices()
  const total = (totalCount: number) => ({ totalCount, pageInfo: lastPage, edges: [] })
  let followings = 5
  server.mockOperation(GetUserFollowers, () => ({ user_followers: total(9) }))
  server.mockOperation(GetUserFollowings, () => ({ user_following: total(followings) }))
  const follows = new Follows(server)
  const followServices = {
    ...server,
    follows,
    auth: { state: { userId: 'me' } } as PickServices<'auth'>['auth'],
  }
  const ownCounts = new FollowCountsBloc(followServices)
  const mirasCounts = new FollowCountsBloc(followServices, 'mira')
  await flushPromises()

  server.mockOperation(ToggleFollowUser, failOffline)
  const mira = toUserProfile(person('mira') as unknown as Parameters<typeof toUserProfile>[0])
  const failed = follows.toggleFollow(mira, 'media_feed')
  expect([ownCounts.state.data?.followings, mirasCounts.state.data?.followers]).toEqual([6, 10])
  // The user opens their profile, which loads the numbers without the pending change.
  await ownCounts.load()
  expect(await failed).toBe('error')
  await flushPromises()
  expect([ownCounts.state.data?.followings, mirasCounts.state.data?.followers]).toEqual([5, 9])

  server.mockOperation(ToggleFollowUser, () => ({ toggle_follow_user: { user: { is_following: true } } }))
  // The user has also followed somebody on another device, so the server counts 7 followings instead of 6.
  followings = 7
  expect(await follows.toggleFollow(mira, 'media_feed')).toBe('saved')
  await flushPromises()
  expect(ownCounts.state.data).toEqual({ followers: 9, followings: 7 })

  // When the user blocks mira, the server also makes the user unfollow her: 6 followings instead of 7.
  followings = 6
  server.events.send('UserHidden', { userId: 'mira' })
  await flushPromises()
  expect(ownCounts.state.data).toEqual({ followers: 9, followings: 6 })
})

test('the follower list keeps all its pages loaded when somebody new follows', async () => {
  const server = createServices()
  server.mockOperation(GetUserFollowings, () => ({
    user_following: { totalCount: 0, pageInfo: lastPage, edges: [] },
  }))
  server.mockOperation(GetUserFollowers, ({ cursor }) => ({
    user_followers: {
      totalCount: 2,
      pageInfo: { hasNextPage: !cursor, endCursor: 'next' },
      edges: [{ node: person(cursor ? 'otto' : 'lea') }],
    },
  }))
  const auth = { state: { userId: 'me' } } as PickServices<'auth'>['auth']
  const followServices = { ...server, follows: new Follows(server), auth }
  const { followers } = new FollowListsBloc(followServices, {
    userId: 'mira',
    username: 'mira',
    kind: 'followers',
  })
  await followers.loadMore()
  await followers.loadMore()
  server.events.send('FollowChanged', { userId: 'mira' })
  await flushPromises()
  expect(followers.state.items.map(({ id }) => id)).toEqual(['lea', 'otto'])
})

test('report reasons are loaded again after a failure, and only once after that', async () => {
  const server = createServices()
  const reports = new AbuseReportService(server)
  server.mockOperation(GetAbuseTags, failOffline)
  await expect(reports.loadReasons()).rejects.toThrow()
  const lang_mapping = [
    { lang_code: 'en', text: 'Advertising' },
    { lang_code: 'de', text: 'Werbung' },
  ]
  server.mockOperation(GetAbuseTags, () => ({
    abuse_report_tags: { tag_list: [{ name: 'ad', lang_mapping }] },
  }))
  const [first, second] = await Promise.all([reports.loadReasons(), reports.loadReasons()])
  expect(first).toEqual([{ name: 'ad', texts: { en: 'Advertising', de: 'Werbung' } }])
  expect(second).toBe(first)
  expect(server.requestsOf(GetAbuseTags)).toHaveLength(2)
})
