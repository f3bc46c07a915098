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

const settled = () => vi.advanceTimersByTimeAsync(0)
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

function services() {
  const made = testServices()
  const sounds = {
    playHapticFeedback() {},
    playSoundEffect() {},
  } as unknown as PickServices<'sounds'>['sounds']
  return { ...made, sounds }
}

test('a like counts at once, and not when the server refuses it', async () => {
  const server = services()
  const likes = new Likes(server)
  const post = toUserCraft(craft('p1', 'mira') as unknown as PomCraftBodyFragment)
  const shown = () => {
    const isLiked = likes.isOn(post.id, post.isLiked)
    return [isLiked, displayedLikeCount(post, isLiked)]
  }
  const kept: unknown[] = []
  server.mockOperation(ToggleCraftLike, (_variables, options) => {
    const answer = { toggle_pom_craft_like: { liked: true } }
    kept.push(options?.cachePatch?.(answer as never))
    return answer
  })
  const saved = likes.toggleLike(post, 'page', 'double_tap')
  expect(shown()).toEqual([true, 4])
  expect(await saved).toBe('saved')
  // So it is after a restart without a network.
  expect(kept).toEqual([{ id: 'p1', is_liked: true, like_count: 4 }])

  server.mockOperation(ToggleCraftLike, failOffline)
  const refused = likes.toggleLike(post, 'page', 'like_tap')
  expect(shown()).toEqual([false, 3])
  expect(await refused).toBe('error')
  expect(shown()).toEqual([true, 4])
  // On a post's own page a like that is taken back is not reported.
  expect(server.tracked).toEqual([
    [
      'like_post_tapped',
      expect.objectContaining({ idea_type: 'pom_moc', likes_count: 3, type: 'double_tap' }),
    ],
  ])
})

test('the feed loses what is hidden, once it has faded', async () => {
  const server = services()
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

test('the open feed learns what became of its hearts elsewhere, and nothing moves in it', async () => {
  const server = services()
  const remoteConfig = { readExperimentVariation: () => '' }
  const feed = new FeedBloc({ ...server, remoteConfig } as unknown as ConstructorParameters<
    typeof FeedBloc
  >[0])
  server.mockOperation(GetUserUnviewedNotificationsCount, failOffline)
  const answer = (...edges: ReturnType<typeof craft>[]) =>
    server.mockOperation(GetMediaFeed, () => ({ media_feed: { totalCount: 2, pageInfo: lastPage, edges } }))
  const hearts = () => feed.posts.state.items.map(({ id, isLiked, likeCount }) => [id, isLiked, likeCount])
  await feed.checkOtherDevices()
  expect(server.requestsOf(GetMediaFeed)).toEqual([])

  answer({ ...craft('p1', 'mira'), is_liked: true }, craft('p2', 'otto'))
  await feed.posts.loadMore()
  answer(craft('p3', 'lea'), { ...craft('p1', 'mira'), like_count: 2 })
  await feed.checkOtherDevices()
  expect(hearts()).toEqual([
    ['p1', false, 2],
    ['p2', false, 3],
  ])
})

test('a photo that is gone leaves the lists as soon as somebody wants to see it', async () => {
  const server = services()
  const hidden: string[] = []
  server.events.on('CraftHidden', ({ id }) => hidden.push(id))
  server.mockOperation(GetPublicUserCraft, () => ({ user_craft: null }))
  const post = toUserCraft(craft('p1', 'mira') as unknown as PomCraftBodyFragment)
  const page = new PostBloc(server as unknown as PostServices, { id: 'p1', post })
  expect(page.state.data?.post).toBe(post)
  await settled()
  expect([page.state, hidden]).toEqual([{ status: 'gone', data: null }, ['p1']])
})

test('what the server tells of a post anywhere shows in every list, each with its own picture', async () => {
  const server = services()
  const posts = async (width: number) => {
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
  const [small, large] = [await posts(327), await posts(768)]
  server.mockOperation(GetPublicUserCraft, () => ({ user_craft: { ...craft('p1', 'mira'), like_count: 7 } }))
  server.mockOperation(GetAuthorPhotosCount, failOffline)
  const page = new PostBloc(server as unknown as PostServices, { id: 'p1' })
  await settled()
  for (const [{ state }, imageUrl] of [
    [small, '327'],
    [large, '768'],
  ] as const)
    expect(state.items).toMatchObject([{ likeCount: 7, imageUrl }])

  const [mira] = small.state.items.map(({ author }) => author!)
  server.events.send('ProfileChanged', { user: { ...mira!, username: 'owl' } })
  const shown = [small, large].map(({ state }) => state.items[0]).concat(page.state.data?.post)
  expect(shown.map((post) => post?.author?.username)).toEqual(['owl', 'owl', 'owl'])

  // Its author has deleted it meanwhile.
  server.mockOperation(ToggleCraftLike, () =>
    Promise.reject(new ApiError('It does not exist', 'refused', 'NOT_FOUND')),
  )
  server.mockOperation(GetPublicUserCraft, () => ({ user_craft: null }))
  expect(await new Likes(server).toggleLike(small.state.items[0]!, 'card', 'like_tap')).toBe('gone')
  await settled()
  expect([small.state.items, large.state.items, page.state.status]).toEqual([[], [], 'gone'])
})

test('new photos are asked after until they are through their review, while the app is seen', async () => {
  const server = services()
  const status = { state: { visibility: 'foreground' } }
  watchReviews({ ...server, status } as unknown as Parameters<typeof watchReviews>[0])
  let review_status: 'PENDING' | 'APPROVED' = 'PENDING'
  const author = { ...person('me'), is_current_user: true }
  const answer = () => ({ ...craft('p1', 'me'), author, review_status })
  server.mockOperation(GetPublicUserCraft, () => ({ user_craft: answer() }))
  const told: string[] = []
  server.events.on('CraftsUpdated', ({ posts }) => told.push(posts[0]!.reviewStatus))
  const asked = () => server.requestsOf(GetPublicUserCraft).length
  server.events.send('CraftsUpdated', { posts: [toUserCraft(answer() as unknown as PomCraftBodyFragment)] })

  await vi.advanceTimersByTimeAsync(5_000)
  expect(asked()).toBe(1)
  status.state.visibility = 'background'
  await vi.advanceTimersByTimeAsync(60_000)
  expect(asked()).toBe(1)
  status.state.visibility = 'foreground'
  review_status = 'APPROVED'
  await vi.advanceTimersByTimeAsync(600_000)
  expect([asked(), told]).toEqual([2, ['PENDING', 'PENDING', 'APPROVED']])
})

test('the number of news stays when it cannot be asked for', async () => {
  const server = services()
  const feed = new FeedBloc(server as unknown as ConstructorParameters<typeof FeedBloc>[0])
  server.mockOperation(GetUserUnviewedNotificationsCount, () => ({
    get_or_create_user: { user: { unviewed_notifications_count: 7 } },
  }))
  server.events.send('NotificationsChanged', {})
  await settled()
  expect(feed.state.unviewedCount).toBe(7)
  server.mockOperation(GetUserUnviewedNotificationsCount, failOffline)
  server.events.send('NotificationsChanged', {})
  await settled()
  expect(feed.state.unviewedCount).toBe(7)

  // Seen, but the server doesn't know it: they stay new.
  const news = new NewsBloc(server, async () => {})
  server.mockOperation(BulkNotifications, failOffline)
  await news.shown()
  expect(feed.state.unviewedCount).toBe(7)
  server.mockOperation(BulkNotifications, () => ({ bulk_view_craft_likes: { user: {} } }))
  await news.shown()
  expect(feed.state.unviewedCount).toBe(0)
})

const noon = new Date(2026, 4, 20, 12)

test.each([
  ['a minute ago', new Date(2026, 4, 20, 11, 59), 'today'],
  ['just after midnight', new Date(2026, 4, 20, 0, 1), 'today'],
  ['just before it', new Date(2026, 4, 19, 23, 59), 'thisWeek'],
  ['six days ago', new Date(2026, 4, 14), 'thisWeek'],
  ['seven days ago', new Date(2026, 4, 13, 23), 'thisMonth'],
  ['thirty days ago', new Date(2026, 3, 20, 23), 'earlier'],
  ['by a clock that is ahead', new Date(2026, 4, 21, 1), 'today'],
])('what happened %s stands in its section', (_when, date, section) => {
  expect(sectionOf(date, noon)).toBe(section)
})

test('a section of the news that goes on over pages has one title', async () => {
  vi.setSystemTime(noon)
  const server = services()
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
  expect(server.kept.get('userLikeCountKey')).toBe('5')
})

test('follows count at once on both sides, and not when the server refuses them', async () => {
  const server = services()
  const total = (totalCount: number) => ({ totalCount, pageInfo: lastPage, edges: [] })
  let followings = 5
  server.mockOperation(GetUserFollowers, () => ({ user_followers: total(9) }))
  server.mockOperation(GetUserFollowings, () => ({ user_following: total(followings) }))
  const follows = new Follows(server)
  const all = { ...server, follows, auth: { state: { userId: 'me' } } as PickServices<'auth'>['auth'] }
  const own = new FollowCountsBloc(all)
  const miras = new FollowCountsBloc(all, 'mira')
  await settled()

  server.mockOperation(ToggleFollowUser, failOffline)
  const mira = toUserProfile(person('mira') as unknown as Parameters<typeof toUserProfile>[0])
  const refused = follows.toggleFollow(mira, 'media_feed')
  expect([own.state.data?.followings, miras.state.data?.followers]).toEqual([6, 10])
  expect(await refused).toBe('error')
  expect([own.state.data?.followings, miras.state.data?.followers]).toEqual([5, 9])

  server.mockOperation(ToggleFollowUser, () => ({ toggle_follow_user: { user: { is_following: true } } }))
  // Meanwhile the user followed somebody on another device too.
  followings = 7
  expect(await follows.toggleFollow(mira, 'media_feed')).toBe('saved')
  await settled()
  expect(own.state.data).toEqual({ followers: 9, followings: 7 })

  // Blocked, neither follows the other any more.
  followings = 6
  server.events.send('UserHidden', { userId: 'mira' })
  await settled()
  expect(own.state.data).toEqual({ followers: 9, followings: 6 })
})

test('who is far down among the followers stays there when one comes', async () => {
  const server = services()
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
  const all = { ...server, follows: new Follows(server), auth }
  const { followers } = new FollowListsBloc(all, { userId: 'mira', username: 'mira', kind: 'followers' })
  await followers.loadMore()
  await followers.loadMore()
  server.events.send('FollowChanged', { userId: 'mira' })
  await settled()
  expect(followers.state.items.map(({ id }) => id)).toEqual(['lea', 'otto'])
})

test('the reasons for a report are asked for until they are there', async () => {
  const server = services()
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
