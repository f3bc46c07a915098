import { createHash } from 'node:crypto'
import { mkdirSync, readFileSync, rmdirSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import sharp from 'sharp'
import {
  BlockUser,
  GetAbuseTags,
  ReportCraftAbuse,
  ToggleCraftLike,
} from '../../../src/features/community/operations.generated'
import { GetMediaFeed, GetPublicUserCraft } from '../../../src/features/community/post/operations.generated'
import { CraftsByBuildable } from '../../../src/features/ideas/idea-page/operations.generated'
import {
  CraftByBuildableId,
  DeleteUserCraft,
  SaveUserCraft,
} from '../../../src/features/photo/operations.generated'
import { GetPublicUserCrafts, GetUserCrafts } from '../../../src/features/profile/page/operations.generated'
import { DeleteAccount } from '../../../src/core/session/operations.generated'
import { world } from '../../bricks/world'
import {
  createSvgBomb,
  createPhoto,
  startTestServer,
  type TestClient,
  type TestServer,
} from '../../testing/test-server'
import { addDesign } from '../designs/design'

const pictureOptions = { width: 327, recreateAvatar: false }
const ideas = [...world().ideas.values()].filter(({ secret }) => !secret)
const [idea, otherIdea] = [ideas[0]!, ideas[1]!]

let server: TestServer
let image: string
let clockOffsetMs = 0
let author: TestClient
let reader: TestClient
beforeAll(async () => {
  server = await startTestServer({ now: () => new Date(Date.now() + clockOffsetMs) })
  image = await createPhoto()
})
beforeEach(async () => {
  author = await server.signIn()
  reader = await server.signIn()
})
afterAll(() => server.close())

async function post(buildable_id = idea.id) {
  const image = await createPhoto()
  const response = await author.request(SaveUserCraft, { buildable_id, image, ...pictureOptions })
  return response.save_pom_user_craft!.craft!
}

async function feedOf(client: TestClient): Promise<string[]> {
  const variables = { limit: 100, config_name: 'pom_mediafeed_ordered', ...pictureOptions }
  const { media_feed } = await client.request(GetMediaFeed, variables)
  expect(media_feed!.totalCount).toBe(media_feed!.edges.length)
  return media_feed!.edges.flatMap((entry) => (entry?.__typename === 'POMUserCraft' ? [entry.id] : []))
}

test('other users only see a photo once it is approved, after a minute', async () => {
  const craft = await post()
  expect(craft).toMatchObject({ review_status: 'PENDING', like_count: 0, is_liked: false })
  const craft_id = craft.id
  const isVisible = async () => [
    (await feedOf(reader)).includes(craft_id),
    (await reader.request(GetPublicUserCraft, { craft_id, ...pictureOptions })).user_craft !== null,
    (await countPosts(reader, craft.author!.id!)) === 1,
  ]
  expect(await isVisible()).toEqual([false, false, false])
  await expect(reader.request(ToggleCraftLike, { craft_id })).rejects.toThrow('NOT_FOUND')
  expect(await feedOf(author)).toContain(craft_id)
  clockOffsetMs += 61_000
  expect(await isVisible()).toEqual([true, true, true])
  const own = await author.request(GetUserCrafts, { pageSize: 9999, cursor: '', ...pictureOptions })
  expect(own.user!.rbr_crafts!.edges[0]!.review_status).toBe('APPROVED')

  // The clock is set back after this post, so the post has a time in the future. It is visible immediately.
  clockOffsetMs += 1_800_000
  const postFromFuture = await post()
  clockOffsetMs -= 1_800_000
  expect(await feedOf(reader)).toContain(postFromFuture.id)
})

async function countPosts(client: TestClient, userId: string) {
  const response = await client.request(GetPublicUserCrafts, {
    userId,
    limit: 1,
    cursor: '',
    ...pictureOptions,
  })
  return response.public_user?.rbr_crafts!.totalCount ?? 0
}

test('photos lose the metadata of the camera, and invalid ones are rejected', async () => {
  const exif = { IFD0: { Make: 'Secret' }, IFD3: { GPSLatitude: '52/1 31/1 0/1' } }
  const large = sharp({ create: { width: 5000, height: 300, channels: 3, background: 'red' } })
  const content = await large.withExif(exif).jpeg().toBuffer()
  const { media } = await author
    .request(SaveUserCraft, { buildable_id: idea.id, image: content.toString('base64'), ...pictureOptions })
    .then((answer) => answer.save_pom_user_craft!.craft!)
  const response = await fetch(media.main_image!.url!.replace(/&width=\d+/, ''))
  const metadata = await sharp(Buffer.from(await response.arrayBuffer())).metadata()
  expect(metadata.exif).toBeUndefined()
  expect(metadata.width).toBeLessThan(5000)

  const svgBomb = createSvgBomb().toString('base64')
  for (const broken of ['', 'no photo', svgBomb, image.slice(0, 300)])
    await expect(
      author.request(SaveUserCraft, { buildable_id: idea.id, image: broken, ...pictureOptions }),
    ).rejects.toThrow('BAD_USER_INPUT')
  await expect(
    author.request(SaveUserCraft, { buildable_id: 'none', image, ...pictureOptions }),
  ).rejects.toThrow('NOT_FOUND')
  expect(
    (await author.request(GetUserCrafts, { pageSize: 9, cursor: '', ...pictureOptions })).user!.rbr_crafts!
      .totalCount,
  ).toBe(1)
})

test('a photo that is sent again after a lost response is only posted once', async () => {
  const save = async (client: TestClient, buildable_id: string) =>
    (await client.request(SaveUserCraft, { buildable_id, image, ...pictureOptions })).save_pom_user_craft!
      .craft!.id
  const ids = await Promise.all([save(author, idea.id), save(author, idea.id)])
  ids.push(await save(author, idea.id))
  expect(new Set(ids).size).toBe(1)
  expect(await save(author, otherIdea.id)).not.toBe(ids[0])
  expect(await save(reader, idea.id)).not.toBe(ids[0])
  expect(await feedOf(author)).toContain(ids[0])

  // If the user discards the photo instead, the app finds its post by the hash, even if there is a newer one.
  await post()
  const photo_hash = createHash('sha256').update(Buffer.from(image, 'base64')).digest('base64url')
  const found = await author.request(CraftByBuildableId, {
    buildable_id: idea.id,
    photo_hash,
    ...pictureOptions,
  })
  expect(found.user_buildable_craft!.id).toBe(ids[0])
  await author.request(DeleteUserCraft, { craft_id: ids[0]! })
  expect(await save(author, idea.id)).not.toBe(ids[0])
})

test('a post remains when its idea is deleted, with the title and picture of the idea', async () => {
  const designer = await server.signIn()
  const { db, pictures, accounts } = server.services
  const picture = await pictures.savePhoto(Buffer.from(image, 'base64'))
  const design = {
    author: accounts.getOrCreateUser(accounts.verifyToken(designer.token)),
    title: 'Crooked tower',
    genre: 'Buildings' as const,
    notes: '',
    partCount: 9,
    picture,
  }
  const { id: craft_id } = await post(addDesign(db, design, new Date())!)
  clockOffsetMs += 61_000
  await designer.request(DeleteAccount, {})

  const { user_craft } = await reader.request(GetPublicUserCraft, { craft_id, ...pictureOptions })
  expect(user_craft!.buildable).toMatchObject({ id: null, name: 'Crooked tower' })
  expect((await fetch(user_craft!.buildable.media.main_image!.url!)).status).toBe(200)
  expect(await feedOf(reader)).toContain(craft_id)
})

test('a like changes the count for all users, and a second tap takes it back', async () => {
  const { id: craft_id } = await post()
  clockOffsetMs += 61_000
  const read = async (client: TestClient) => {
    const { user_craft } = await client.request(GetPublicUserCraft, { craft_id, ...pictureOptions })
    return [user_craft!.like_count, user_craft!.is_liked]
  }
  const toggle = async () =>
    (await reader.request(ToggleCraftLike, { craft_id })).toggle_pom_craft_like!.liked
  expect(await toggle()).toBe(true)
  expect([await read(reader), await read(author)]).toEqual([
    [1, true],
    [1, false],
  ])
  expect(await toggle()).toBe(false)
  expect(await read(reader)).toEqual([0, false])
})

test('only the author can delete a photo, and its file is deleted as well', async () => {
  const { id: craft_id, media } = await post()
  clockOffsetMs += 61_000
  expect((await reader.request(DeleteUserCraft, { craft_id })).delete_pom_user_craft!.deleted).toBe(false)
  await reader.request(ToggleCraftLike, { craft_id })
  expect((await author.request(DeleteUserCraft, { craft_id })).delete_pom_user_craft!.deleted).toBe(true)
  expect(await feedOf(reader)).not.toContain(craft_id)
  expect((await fetch(media.main_image!.url!)).status).toBe(404)
  expect((await author.request(DeleteUserCraft, { craft_id })).delete_pom_user_craft!.deleted).toBe(false)
})

test('an idea shows its photos page by page, and users their own newest one', async () => {
  const posted: string[] = []
  for (let number = 0; number < 5; number++) {
    posted.unshift((await post(otherIdea.id)).id)
    clockOffsetMs += 1000
  }
  const own = await author.request(CraftByBuildableId, { buildable_id: otherIdea.id, ...pictureOptions })
  expect(own.user_buildable_craft!.id).toBe(posted[0])
  expect(
    (await reader.request(CraftByBuildableId, { buildable_id: otherIdea.id, ...pictureOptions }))
      .user_buildable_craft,
  ).toBeNull()

  clockOffsetMs += 61_000
  const found: string[] = []
  let after: string | undefined
  for (;;) {
    const page = await reader.request(CraftsByBuildable, {
      buildable_id: otherIdea.id,
      first: 2,
      after,
      ...pictureOptions,
    })
    const { edges, pageInfo, totalCount } = page.crafts_by_buildable!
    found.push(...edges.map((craft) => craft!.id))
    // A post that is added after the first page was read must not change the next page.
    if (found.length === 2) await post(otherIdea.id)
    if (!pageInfo.hasNextPage) {
      expect(totalCount).toBe(found.length)
      break
    }
    after = pageInfo.endCursor!
  }
  expect(found.slice(0, 5)).toEqual(posted)
  expect(new Set(found).size).toBe(found.length)
})

test('a reported photo is hidden from the user, and blocking its author hides all their photos', async () => {
  const tags = (await reader.request(GetAbuseTags, {})).abuse_report_tags!.tag_list!
  expect(tags.map((tag) => tag!.name)).toContain('block_user')
  for (const { lang_mapping } of tags as { lang_mapping: { lang_code: string; text: string }[] }[])
    expect(lang_mapping.map(({ lang_code }) => lang_code).toSorted()).toEqual([
      'de',
      'en',
      'es',
      'fr',
      'ru',
      'zh',
    ])

  const [first, second, third] = [await post(), await post(), await post()]
  clockOffsetMs += 61_000
  const report = (craft_id: string, report_reason: string) =>
    reader.request(ReportCraftAbuse, { craft_id, report_reason })
  const visible = async (client: TestClient) => {
    const ids = await feedOf(client)
    return [first, second, third].map(({ id }) => ids.includes(id))
  }
  const log = join(server.dataFolder, 'logs/reports.jsonl')
  // A report fails if it can't be logged for the operator.
  mkdirSync(log, { recursive: true })
  await expect(report(first.id, 'advertising')).rejects.toThrow('INTERNAL_SERVER_ERROR')
  rmdirSync(log)
  await report(first.id, 'advertising')
  expect([await visible(reader), await visible(author)]).toEqual([
    [false, true, true],
    [true, true, true],
  ])
  await report(first.id, 'advertising')
  await report(second.id, 'block_user')
  const reportLines = readFileSync(log, 'utf8').trim().split('\n')
  expect(reportLines.map((line) => JSON.parse(line) as object)).toMatchObject([
    { post: `/posts/${first.id}`, reason: 'advertising' },
    { post: `/posts/${second.id}`, reason: 'block_user' },
  ])
  expect(await visible(reader)).toEqual([false, false, false])
  expect(await countPosts(reader, first.author!.id!)).toBe(0)

  for (const [id, reason] of [
    [third.id, 'advertising'],
    ['none', 'advertising'],
  ] as const)
    await expect(report(id, reason)).rejects.toThrow('NOT_FOUND')
  const other = await server.signIn()
  await expect(other.request(ReportCraftAbuse, { craft_id: third.id, report_reason: 'x' })).rejects.toThrow(
    'BAD_USER_INPUT',
  )
  await other.request(BlockUser, { user_id: first.author!.id! })
  expect(await visible(other)).toEqual([false, false, false])

  // Users can report the same photo again to block its author.
  const another = await server.signIn()
  for (const report_reason of ['advertising', 'block_user'])
    await another.request(ReportCraftAbuse, { craft_id: third.id, report_reason })
  expect(await visible(another)).toEqual([false, false, false])
})
