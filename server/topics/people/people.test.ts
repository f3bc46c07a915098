import { afterAll, beforeAll, expect, test } from 'vitest'
import {
  BlockUser,
  ToggleCraftLike,
  ToggleFollowUser,
} from '../../../src/features/community/operations.generated'
import {
  BulkNotifications,
  GetActivityFeed,
  GetUserUnviewedNotificationsCount,
} from '../../../src/features/community/news/operations.generated'
import { GetLeaderBoard } from '../../../src/features/community/leaderboard/operations.generated'
import { GetPublicUserCraft } from '../../../src/features/community/post/operations.generated'
import {
  GetUserFollowers,
  GetUserFollowings,
} from '../../../src/features/community/follow-lists/operations.generated'
import { TogglePomFavorite } from '../../../src/features/ideas/operations.generated'
import { SaveUserCraft } from '../../../src/features/photo/operations.generated'
import { UpdateUserProfile } from '../../../src/features/profile/operations.generated'
import { GetPublicUserProfile, GetUserCrafts } from '../../../src/features/profile/page/operations.generated'
import { PomDeleteScan, PomScansSummary } from '../../../src/features/pockets/operations.generated'
import { SaveScanDraft, UseScanDraft } from '../../../src/features/scanner/operations.generated'
import {
  DeleteAccount,
  GetOrCreateUserProfile,
  MergeProfiles,
} from '../../../src/core/session/operations.generated'
import { world } from '../../bricks/world'
import {
  createPhoto,
  fakeRecogniser,
  startTestServer,
  type TestClient,
  type TestServer,
} from '../../testing/test-server'

const pictureOptions = { width: 327, recreateAvatar: false }
const idea = [...world().ideas.values()].find(({ secret }) => !secret)!

let server: TestServer
let image: string
let clockOffsetMs = 0
beforeAll(async () => {
  const bricks = Array.from({ length: 40 }, () => '3001')
  server = await startTestServer({
    recogniser: fakeRecogniser(bricks),
    now: () => new Date(Date.now() + clockOffsetMs),
  })
  image = await createPhoto()
})
afterAll(() => server.close())

async function newUser(): Promise<{ client: TestClient; id: string }> {
  const client = await server.signIn()
  const response = await client.request(GetOrCreateUserProfile, { countryCode: 'de', recreateAvatar: false })
  return { client, id: response.get_or_create_user!.user.id! }
}

async function profileOf(client: TestClient, id: string) {
  return (await client.request(GetPublicUserProfile, { userId: id, username: '', recreateAvatar: false }))
    .public_user
}

function updateProfile(client: TestClient, changes: Parameters<typeof client.request>[1] & object) {
  return client.request(UpdateUserProfile, { recreateAvatar: false, validateOnly: false, ...changes })
}

async function post(client: TestClient): Promise<string> {
  const image = await createPhoto()
  const response = await client.request(SaveUserCraft, { buildable_id: idea.id, image, ...pictureOptions })
  clockOffsetMs += 61_000
  return response.save_pom_user_craft!.craft!.id
}

test('a username belongs to one user, in upper or lower case, and can not be the address of a page', async () => {
  const [{ client, id }, other] = [await newUser(), await newUser()]
  expect(await profileOf(client, id)).toMatchObject({ is_default_user: true, country_code: 'DE' })
  await updateProfile(client, { username: 'Anna.B_1' })
  expect(await profileOf(other.client, id)).toMatchObject({ username: 'Anna.B_1', is_default_user: false })
  for (const taken of ['anna.b_1', world().people[0]!.username, 'about'])
    await expect(updateProfile(other.client, { username: taken })).rejects.toThrow('already exists')
  for (const wrong of ['', '12345', 'a b', '<b>', 'x'.repeat(31), 'ä'])
    await expect(updateProfile(other.client, { username: wrong })).rejects.toThrow('BAD_USER_INPUT')
  await updateProfile(client, { username: 'anna.b_1' })
  await updateProfile(other.client, { username: 'nobody', validateOnly: true })
  expect((await profileOf(client, other.id))!.username).not.toBe('nobody')
})

test('links with a generated username work after it has changed, but not those with a chosen one', async () => {
  const [firstUser, secondUser, reader] = [await newUser(), await newUser(), await newUser()]
  const usernameOf = async ({ id }: typeof firstUser) => (await profileOf(reader.client, id))!.username!
  const [firstName, secondName] = [await usernameOf(firstUser), await usernameOf(secondUser)]
  const findIdByName = async (username: string) => {
    const variables = { userId: '', username, recreateAvatar: false }
    return (await reader.client.request(GetPublicUserProfile, variables)).public_user?.id
  }
  for (const username of ['anna.mueller', 'owl.builder']) await updateProfile(firstUser.client, { username })
  expect(await Promise.all([firstName, 'OWL.builder', 'anna.mueller'].map(findIdByName))).toEqual([
    firstUser.id,
    firstUser.id,
    undefined,
  ])

  // Signing in merges two users. The generated name of the deleted user then leads to the remaining one.
  await firstUser.client.request(MergeProfiles, {
    sourceToken: secondUser.client.token,
    targetToken: firstUser.client.token,
  })
  const thirdUser = await newUser()
  await updateProfile(thirdUser.client, { username: 'ben.mueller' })
  await firstUser.client.request(MergeProfiles, {
    sourceToken: thirdUser.client.token,
    targetToken: firstUser.client.token,
  })
  expect(await Promise.all([secondName, 'ben.mueller'].map(findIdByName))).toEqual([firstUser.id, undefined])
  await firstUser.client.request(DeleteAccount, {})
  for (const name of [firstName, secondName, 'owl.builder']) expect(await findIdByName(name)).toBeUndefined()
})

test.each<[string, (client: TestClient) => Promise<unknown>]>([
  ['a photo of a pile', (client) => client.request(SaveScanDraft, { image, width: 327, is_demo: false })],
  ['a photo of a build', post],
  ['a saved idea', (client) => client.request(TogglePomFavorite, { id: idea.id })],
  ['a follow', (client) => client.request(ToggleFollowUser, { userId: world().people[0]!.id })],
])(
  'users who have never signed in stop being default users after %s, and can delete their account',
  async (_what, leave) => {
    const { client, id } = await newUser()
    const isDefault = async () => (await profileOf(client, id))!.is_default_user
    expect(await isDefault()).toBe(true)
    await leave(client)
    expect(await isDefault()).toBe(false)
    await client.request(DeleteAccount, {})
    expect(await profileOf(client, id)).toBeNull()
  },
)

test('a profile picture can be saved and removed with its file, but not by a barred user', async () => {
  const { client, id } = await newUser()
  await updateProfile(client, { profilePicture: image })
  const { url } = (await profileOf(client, id))!.profile_picture!
  expect((await fetch(url!)).status).toBe(200)
  await expect(updateProfile(client, { profilePicture: 'bm8gcGhvdG8=' })).rejects.toThrow('BAD_USER_INPUT')
  expect((await profileOf(client, id))!.profile_picture!.url).toBe(url)
  await updateProfile(client, { profilePicture: '' })
  expect((await profileOf(client, id))!.profile_picture).toBeNull()
  expect((await fetch(url!)).status).toBe(404)

  server.services.db.run('update users set is_barred = 1 where id = ?', id)
  for (const shown of [{ profilePicture: image }, { username: 'me.again' }])
    await expect(updateProfile(client, shown)).rejects.toThrow('FORBIDDEN')
})

test('following a user changes both lists, the flags and the notifications, until it is undone', async () => {
  const [anna, ben] = [await newUser(), await newUser()]
  const countFollows = async () => {
    const list = { userId: ben.id, limit: 0, cursor: '', recreateAvatar: false }
    const { user_followers } = await anna.client.request(GetUserFollowers, list)
    const { user_following } = await anna.client.request(GetUserFollowings, { ...list, userId: anna.id })
    expect(user_followers!.edges).toEqual([])
    return [user_followers!.totalCount, user_following!.totalCount]
  }
  const countUnviewed = async () => {
    const response = await ben.client.request(GetUserUnviewedNotificationsCount, { countryCode: 'US' })
    return response.get_or_create_user!.user.unviewed_notifications_count
  }
  const followed = await anna.client.request(ToggleFollowUser, { userId: ben.id, recreateAvatar: false })
  expect(followed.toggle_follow_user!.user.is_following).toBe(true)
  expect(await profileOf(ben.client, anna.id)).toMatchObject({ is_follower: true, is_following: false })
  expect([await countFollows(), await countUnviewed()]).toEqual([[1, 1], 1])

  await anna.client.request(ToggleCraftLike, { craft_id: await post(ben.client) })
  const feed = { cursor: '0', limit: 16, ...pictureOptions }
  const { rbr_activity_feed } = await ben.client.request(GetActivityFeed, feed)
  expect(rbr_activity_feed!.edges.map((entry) => entry!.__typename)).toEqual([
    'POMLikeNotification',
    'POMFollowNotification',
  ])
  await ben.client.request(BulkNotifications, { recreateAvatar: false })
  expect(await countUnviewed()).toBe(0)

  await anna.client.request(ToggleFollowUser, { userId: ben.id, recreateAvatar: false })
  expect([await countFollows(), await countUnviewed()]).toEqual([[0, 0], 0])
  expect((await ben.client.request(GetActivityFeed, feed)).rbr_activity_feed!.totalCount).toBe(1)
  for (const userId of [anna.id, '1', 'x'])
    await expect(anna.client.request(ToggleFollowUser, { userId })).rejects.toThrow(
      /BAD_USER_INPUT|NOT_FOUND/,
    )
})

test('the pages of a follow list have no gaps', async () => {
  const { client } = await newUser()
  const star = world().people.find(({ username }) => followersOf(username).length > 3)!
  const names: string[] = []
  let cursor = ''
  for (;;) {
    const { user_followers } = await client.request(GetUserFollowers, { userId: star.id, limit: 3, cursor })
    names.push(...user_followers!.edges!.map((edge) => edge!.node.username!))
    if (!user_followers!.pageInfo.hasNextPage) break
    cursor = user_followers!.pageInfo.endCursor!
  }
  expect(names.toSorted()).toEqual(followersOf(star.username).toSorted())
})

function followersOf(username: string): string[] {
  return world().people.flatMap((person) => (person.follows.includes(username) ? [person.username] : []))
}

test('the leaderboard counts the parts that were added to pockets this month', async () => {
  const { client, id } = await newUser()
  const readLeaderboard = async (pageSize: number, cursor?: string) =>
    (await client.request(GetLeaderBoard, { pageSize, cursor, recreateAvatar: false })).scan_leaderboard!
  const findOwnEntry = (entries: Awaited<ReturnType<typeof readLeaderboard>>['neighbors']) =>
    entries!.find((entry) => entry!.user!.id === id)
  const before = await readLeaderboard(1)
  expect(findOwnEntry(before.neighbors)).toMatchObject({
    rank: before.totalCount! + 1,
    current_part_count: 0,
  })

  let scanId = ''
  for (const scan_type of ['POM', 'CURRENT', 'POM'] as const) {
    await client.request(SaveScanDraft, { image, is_demo: false, width: 327 })
    scanId = (await client.request(UseScanDraft, { scan_type })).use_scan_draft!.scan_id!
  }
  const after = await readLeaderboard(50)
  const counts = after.edges.map((entry) => entry!.current_part_count)
  expect(findOwnEntry(after.neighbors)).toMatchObject({ current_part_count: 80, total_part_count: 80 })
  expect(counts).toEqual(counts.toSorted((a, b) => b - a))
  expect(after.edges.map((entry) => entry!.rank)).toEqual(counts.map((_, index) => index + 1))
  const start = await readLeaderboard(5)
  const rest = await readLeaderboard(100, start.pageInfo.endCursor!)
  expect([...start.edges, ...rest.edges]).toEqual(after.edges)

  // A deleted pocket no longer counts. After the merge, the other pocket only counts for the remaining user.
  await client.request(PomDeleteScan, { scanId })
  const next = await newUser()
  await next.client.request(MergeProfiles, { sourceToken: client.token, targetToken: next.client.token })
  const moved = await readLeaderboard(50)
  expect(moved.edges.filter((entry) => entry!.user!.id === next.id)).toMatchObject([
    { current_part_count: 40, total_part_count: 40 },
  ])
  expect(moved.totalCount).toBe(after.totalCount)

  clockOffsetMs += 32 * 24 * 3_600_000
  const fresh = await server.signIn()
  const { scan_leaderboard } = await fresh.request(GetLeaderBoard, { pageSize: 50 })
  expect(scan_leaderboard!.edges.some((entry) => entry!.user!.id === next.id)).toBe(false)
})

test('merging an account moves all its data and deletes it', async () => {
  const [old, next, fan] = [await newUser(), await newUser(), await newUser()]
  const [first, second] = [await post(old.client), await post(next.client)]
  await updateProfile(old.client, { username: 'old_name', profilePicture: image })
  for (const craft_id of [first, second]) await fan.client.request(ToggleCraftLike, { craft_id })
  for (const userId of [old.id, next.id]) await fan.client.request(ToggleFollowUser, { userId })
  await next.client.request(ToggleFollowUser, { userId: old.id })

  const tokens = { sourceToken: old.client.token, targetToken: next.client.token }
  await expect(next.client.request(MergeProfiles, { ...tokens, sourceToken: 'guess' })).rejects.toThrow(
    'UNRECOGNIZED',
  )
  const { merge_profiles } = await next.client.request(MergeProfiles, tokens)
  expect(merge_profiles!.target_user!.id).toBe(next.id)

  // Open pages still request the old id.
  const merged = await profileOf(fan.client, old.id)
  expect(merged).toEqual(await profileOf(fan.client, next.id))
  expect(merged).toMatchObject({ username: 'old_name', is_following: true })
  expect((await fetch(merged!.profile_picture!.url!)).status).toBe(200)
  const { user } = await next.client.request(GetUserCrafts, { pageSize: 9999, cursor: '', ...pictureOptions })
  expect(user!.rbr_crafts!.edges.map((craft) => [craft!.id, craft!.like_count])).toEqual([
    [second, 1],
    [first, 1],
  ])
  for (const userId of [old.id, next.id]) {
    const { user_followers } = await fan.client.request(GetUserFollowers, { userId, limit: 0, cursor: '' })
    expect(user_followers!.totalCount).toBe(1)
  }
  const toggled = await fan.client.request(ToggleFollowUser, { userId: old.id })
  expect(toggled.toggle_follow_user!.user).toMatchObject({ id: next.id, is_following: false })
  await fan.client.request(ToggleFollowUser, { userId: old.id })
  // `fan` has followed both users, which is now a single follow.
  const news = await next.client.request(GetActivityFeed, { cursor: '0', limit: 16, ...pictureOptions })
  const kinds = news.rbr_activity_feed!.edges.map((entry) => entry!.__typename)
  expect(kinds.filter((kind) => kind === 'POMFollowNotification')).toHaveLength(1)
  const again = await next.client.request(MergeProfiles, { ...tokens, sourceToken: next.client.token })
  expect(again.merge_profiles!.target_user!.id).toBe(next.id)
})

test('blocking hides both users from each other', async () => {
  const [anna, ben] = [await newUser(), await newUser()]
  const posts = [await post(anna.client), await post(ben.client)]
  await anna.client.request(ToggleFollowUser, { userId: ben.id })
  await ben.client.request(ToggleFollowUser, { userId: anna.id })
  await ben.client.request(ToggleCraftLike, { craft_id: posts[0]! })
  await anna.client.request(BlockUser, { user_id: ben.id })

  for (const [one, other, otherPost] of [
    [anna, ben, posts[1]!],
    [ben, anna, posts[0]!],
  ] as const) {
    const { client } = one
    expect(await profileOf(client, other.id)).toBeNull()
    expect(
      (await client.request(GetPublicUserCraft, { craft_id: otherPost, ...pictureOptions })).user_craft,
    ).toBeNull()
    await expect(client.request(ToggleFollowUser, { userId: other.id })).rejects.toThrow('NOT_FOUND')
    await expect(client.request(ToggleCraftLike, { craft_id: otherPost })).rejects.toThrow('NOT_FOUND')
    const list = { userId: one.id, limit: 9, cursor: '', recreateAvatar: false }
    expect((await client.request(GetUserFollowers, list)).user_followers!.totalCount).toBe(0)
    expect((await client.request(GetUserFollowings, list)).user_following!.totalCount).toBe(0)
    const { rbr_activity_feed } = await client.request(GetActivityFeed, {
      cursor: '0',
      limit: 16,
      ...pictureOptions,
    })
    expect(rbr_activity_feed!.edges).toEqual([])
  }

  // Only Anna learns why the profile is missing, because she has blocked Ben.
  const openProfile = (client: TestClient, userId: string) =>
    client.request(GetPublicUserProfile, { userId, username: '', recreateAvatar: false })
  expect((await openProfile(anna.client, ben.id)).blocked_username).toBe(
    (await profileOf(ben.client, ben.id))!.username,
  )
  expect((await openProfile(ben.client, anna.id)).blocked_username).toBeNull()

  // After a merge, the block applies to the remaining user.
  const next = await newUser()
  await ben.client.request(ToggleFollowUser, { userId: next.id })
  const tokens = { sourceToken: anna.client.token, targetToken: next.client.token }
  await next.client.request(MergeProfiles, tokens)
  const news = await next.client.request(GetActivityFeed, { cursor: '0', limit: 16, ...pictureOptions })
  expect(news.rbr_activity_feed!.edges).toEqual([])
})

test('deleting an account also deletes its photos, likes and follows', async () => {
  const [gone, fan] = [await newUser(), await newUser()]
  const liked = await post(fan.client)
  const craft_id = await post(gone.client)
  await updateProfile(gone.client, { profilePicture: image })
  const shown = (await fan.client.request(GetPublicUserCraft, { craft_id, ...pictureOptions })).user_craft!
  const photos = [shown.media.main_image!.url!, shown.author!.profile_picture!.url!]
  for (const url of photos) expect((await fetch(url)).status).toBe(200)
  await gone.client.request(ToggleCraftLike, { craft_id: liked })
  await gone.client.request(ToggleFollowUser, { userId: fan.id })
  await fan.client.request(ToggleCraftLike, { craft_id })
  await gone.client.request(DeleteAccount, {})
  for (const url of photos) expect((await fetch(url)).status).toBe(404)

  expect(await profileOf(fan.client, gone.id)).toBeNull()
  expect(
    (await fan.client.request(GetPublicUserCraft, { craft_id, ...pictureOptions })).user_craft,
  ).toBeNull()
  const { user_craft } = await fan.client.request(GetPublicUserCraft, { craft_id: liked, ...pictureOptions })
  expect(user_craft!.like_count).toBe(0)
  const followers = await fan.client.request(GetUserFollowers, { userId: fan.id, limit: 0, cursor: '' })
  expect(followers.user_followers!.totalCount).toBe(0)
  const feed = await fan.client.request(GetActivityFeed, { cursor: '0', limit: 16, ...pictureOptions })
  expect(feed.rbr_activity_feed!.edges).toEqual([])
  // After the account was deleted, the same phone gets a new user.
  expect(await gone.client.readUserId()).not.toBe(gone.id)
})

test('thousands of pockets move to another account without blocking the server', async () => {
  const [collector, next] = [await newUser(), await newUser()]
  await collector.client.request(SaveScanDraft, { image, is_demo: false, width: 327 })
  await collector.client.request(UseScanDraft, { scan_type: 'POM' })
  const { db } = server.services
  const columns = db.all<{ name: string }>("select name from pragma_table_info('scans')")
  const copied = columns.map(({ name }) => (name === 'id' ? 'id || n' : name)).join()
  db.run(
    `with recursive copies (n) as (select 2 union all select n + 1 from copies where n < 10000)
     insert into scans (${columns.map(({ name }) => name).join()})
     select ${copied} from scans, copies where user_id = ?`,
    collector.id,
  )
  db.run('update monthly_parts set parts = 10000 * parts where user_id = ?', collector.id)

  const start = performance.now()
  const tokens = { sourceToken: collector.client.token, targetToken: next.client.token }
  await next.client.request(MergeProfiles, tokens)
  expect(performance.now() - start).toBeLessThan(2000)
  const { scan_leaderboard } = await next.client.request(GetLeaderBoard, { pageSize: 1 })
  expect(scan_leaderboard!.neighbors!.find((entry) => entry!.user!.id === next.id)).toMatchObject({
    current_part_count: 400_000,
    total_part_count: 400_000,
  })
  const { user_scans_summary } = await next.client.request(PomScansSummary, { width: 327 })
  expect(user_scans_summary).toHaveLength(5000)
})
