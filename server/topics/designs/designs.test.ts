import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { GetPublicUserCraft } from '../../../src/features/community/post/operations.generated'
import {
  DeleteIdea,
  GetPocketIdea,
  ReportIdea,
} from '../../../src/features/ideas/idea-page/operations.generated'
import { SaveUserCraft } from '../../../src/features/photo/operations.generated'
import { PublicUserMocs } from '../../../src/features/profile/page/operations.generated'
import { world } from '../../bricks/world'
import { type TestClient, createPhoto, startTestServer, type TestServer } from '../../testing/test-server'
import { addDesign } from './design'

const width = 327

let server: TestServer
let author: TestClient
let reader: TestClient
let friend: TestClient
beforeAll(async () => {
  server = await startTestServer()
})
beforeEach(async () => {
  ;[author, reader, friend] = await Promise.all([server.signIn(), server.signIn(), server.signIn()])
})
afterAll(() => server.close())

const userOf = ({ token }: TestClient) =>
  server.services.accounts.getOrCreateUser(server.services.accounts.verifyToken(token))

async function submit(title: string): Promise<string> {
  const { db, pictures, now } = server.services
  const picture = await pictures.savePhoto(Buffer.from(await createPhoto(), 'base64'))
  const design = {
    author: userOf(author),
    title,
    genre: 'Ships',
    notes: 'Glue helps',
    partCount: 9,
    picture,
  } as const
  return addDesign(db, design, now())!
}

const openIdea = async (client: TestClient, itemId: string) =>
  (await client.request(GetPocketIdea, { itemId, width })).pom_buildable!

async function titlesSeenBy(client: TestClient): Promise<unknown[]> {
  const variables = { userId: userOf(author), first: 16, after: '', width }
  const { public_user } = await client.request(PublicUserMocs, variables)
  return public_user?.rbr_mocs!.edges.map((idea) => idea!.name) ?? []
}

test('users can delete their submitted ideas with the photo, but posts by others stay', async () => {
  const buildable_id = await submit('Crooked boat')
  const { media, ...idea } = await openIdea(reader, buildable_id)
  expect(idea).toMatchObject({ name: 'Crooked boat', notes: 'Glue helps' })
  const image = await createPhoto()
  const { save_pom_user_craft } = await reader.request(SaveUserCraft, {
    buildable_id,
    image,
    width,
    recreateAvatar: false,
  })
  const craft_id = save_pom_user_craft!.craft!.id

  await expect(reader.request(DeleteIdea, { buildable_id })).rejects.toThrow('NOT_FOUND')
  await author.request(DeleteIdea, { buildable_id })
  expect((await fetch(media.main_image!.url!)).status).toBe(404)
  await expect(openIdea(reader, buildable_id)).rejects.toThrow('NOT_FOUND')
  expect(await titlesSeenBy(author)).toEqual([])

  const { user_craft } = await reader.request(GetPublicUserCraft, { craft_id, width, recreateAvatar: false })
  expect(user_craft!.buildable).toMatchObject({ id: null, name: 'Crooked boat' })
  expect((await fetch(user_craft!.buildable.media.main_image!.url!)).status).toBe(200)
})

test('a reported idea is hidden from the user, and blocking its author hides all their ideas', async () => {
  const [boat, raft] = [await submit('Boat'), await submit('Raft')]
  const report = (client: TestClient, buildable_id: string, report_reason: string) =>
    client.request(ReportIdea, { buildable_id, report_reason })
  await report(reader, boat, 'advertising')
  await report(reader, boat, 'advertising')
  await expect(openIdea(reader, boat)).rejects.toThrow('NOT_FOUND')
  expect(await titlesSeenBy(reader)).toEqual(['Raft'])
  expect((await titlesSeenBy(friend)).toSorted()).toEqual(['Boat', 'Raft'])

  await report(reader, boat, 'block_user')
  await expect(openIdea(reader, raft)).rejects.toThrow('NOT_FOUND')
  await expect(report(author, raft, 'advertising')).rejects.toThrow('NOT_FOUND')
  await expect(report(friend, raft, 'no reason')).rejects.toThrow('BAD_USER_INPUT')
  expect((await titlesSeenBy(author)).toSorted()).toEqual(['Boat', 'Raft'])
})

test('users who take the username of a built-in author do not get the ideas of that author', async () => {
  const { db } = server.services
  const idea = [...world().ideas.values()].find((idea) => idea.author && !idea.secret)!
  const before = await openIdea(friend, idea.id)
  expect(before).toMatchObject({ user: { username: idea.author } })
  db.run('delete from users where username = ?', idea.author)
  db.run('update users set username = ? where id = ?', idea.author, userOf(author))
  expect(await openIdea(friend, idea.id)).toMatchObject({ name: idea.title, user: null })
  expect(await titlesSeenBy(friend)).not.toContain(idea.title)
})
