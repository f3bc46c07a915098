// `npm run bench:server` measures how fast the server responds, and whether it stays reliable with many
// users. With `-- --short` it takes seconds instead of half a minute.
import './production'
import { randomUUID } from 'node:crypto'
import { setTimeout as wait } from 'node:timers/promises'
import { parseArgs } from 'node:util'
import type { Operation } from '../../src/core/api/operation'
import { GetPomPartCatalog, PomPartsSummary } from '../../src/features/catalogue/operations.generated'
import { GetLeaderBoard } from '../../src/features/community/leaderboard/operations.generated'
import { GetMediaFeed } from '../../src/features/community/post/operations.generated'
import { GetUserFollowers } from '../../src/features/community/follow-lists/operations.generated'
import { GetCollectionFeed } from '../../src/features/collection/operations.generated'
import {
  GetPocketIdea,
  GetUserPartsForIdea,
  UpdatePoMUserSetCount,
} from '../../src/features/ideas/idea-page/operations.generated'
import { RbrStavlinSnB, TogglePomFavorite } from '../../src/features/ideas/operations.generated'
import { UserPartsData } from '../../src/features/parts-source/operations.generated'
import { PomBBoxByScan, PomUpdateParts } from '../../src/features/pile/operations.generated'
import { PomScansSummary } from '../../src/features/pockets/operations.generated'
import {
  GetPublicUserCrafts,
  GetPublicUserProfile,
} from '../../src/features/profile/page/operations.generated'
import { SaveScanDraft, UseScanDraft } from '../../src/features/scanner/operations.generated'
import { world, type Idea } from '../bricks/world'
import { addBrick } from '../topics/scans/bricks'
import { recountBricks } from '../topics/scans/scan'
import { addCrowd, crowd } from './crowd'
import { createPhoto, fakeRecogniser, startTestServer, type TestClient, type TestServer } from './test-server'

const { short: isShort } = parseArgs({ options: { short: { type: 'boolean', default: false } } }).values
const ideaCount = 1000
const scansPerUser = 50
const bricksPerScan = 100
const usersAtOnce = 50
const loadTestSeconds = isShort ? 3 : 30
const width = 327
/** Target for the median response time of a single user. */
const maxResponseMs = 30
/** Target for the response time of small requests while the server creates the longest response. */
const maxWaitMs = 100
/** How long users look at a page before their next action. */
const thinkTimeMs = 5000
/** Responses to many simultaneous users count as slow if they take longer. */
const maxUserResponseMs = 200

const partNumbers = [...world().parts.keys()]
const randomParts = (count: number) =>
  Array.from({ length: count }, () => partNumbers[Math.floor(Math.random() ** 2 * partNumbers.length)]!)

addIdeas()
const server = await startTestServer({ recogniser: fakeRecogniser(randomParts(bricksPerScan)) })
const areFastEnough = [await measureParts(server), await measureCommunity(server)]
areFastEnough.push(await measureDelay(server))
const isReliable = await measureLoad(server)
await measureUsers(server)
await server.close()
process.exit(areFastEnough.every(Boolean) && isReliable ? 0 : 1)

/** Adds copies of the existing ideas until there are `ideaCount`. */
function addIdeas(): void {
  const ideas = world().ideas as Map<string, Idea>
  const existingIdeas = [...ideas.values()].filter(({ secret }) => !secret)
  for (let i = 0; ideas.size < ideaCount; i++) {
    const copy = {
      ...existingIdeas[i % existingIdeas.length]!,
      id: randomUUID(),
      set: null,
      type: 'pom_item' as const,
    }
    ideas.set(copy.id, copy)
  }
}

async function measureParts(server: TestServer): Promise<boolean> {
  const client = await server.signIn()
  for (const user of [
    client,
    ...(await Promise.all(Array.from({ length: isShort ? 2 : 20 }, () => server.signIn()))),
  ])
    await fillPockets(server, user)

  const feed = {
    page_size: 16,
    cursor: '',
    data_source: 'POM' as const,
    match_threshold: 0.8,
    width,
    recreateAvatar: false,
  }
  const idea = [...world().ideas.values()].find(({ partCount }) => partCount > 100)!
  console.log(`${ideaCount} ideas, ${scansPerUser} scans per user with ${bricksPerScan} parts each`)
  return measureRequests({
    'ideas feed': timedRequest(client, RbrStavlinSnB, feed),
    'part catalogue': timedRequest(client, GetPomPartCatalog, { searchQuery: '' }),
    'totals of the user’s parts': timedRequest(client, UserPartsData, { width }),
    'parts in pockets': timedRequest(client, PomPartsSummary, { width }),
    'parts for an idea': timedRequest(client, GetUserPartsForIdea, {
      buildable_id: idea.id,
      data_source: 'POM',
      width,
    }),
    'list of pockets': timedRequest(client, PomScansSummary, { width }),
  })
}

async function measureCommunity(server: TestServer): Promise<boolean> {
  const userId = addCrowd(server.services.db)
  const client = await server.signIn()
  const pictureOptions = { width, recreateAvatar: false }
  const feed = { limit: 15, config_name: 'pom_mediafeed_ordered', ...pictureOptions }
  const { media_feed } = await client.request(GetMediaFeed, { ...feed, limit: 1000 })
  const nextPages = { ...feed, cursor: media_feed!.pageInfo.endCursor }
  console.log(`${crowd.users} users, ${crowd.posts} posts`)
  return measureRequests({
    feed: timedRequest(client, GetMediaFeed, feed),
    'feed, after 1000 posts': timedRequest(client, GetMediaFeed, nextPages),
    profile: timedRequest(client, GetPublicUserProfile, { userId, ...pictureOptions }),
    'photos of a profile': timedRequest(client, GetPublicUserCrafts, {
      userId,
      limit: 16,
      cursor: '',
      ...pictureOptions,
    }),
    'followers of a profile': timedRequest(client, GetUserFollowers, { userId, limit: 16, cursor: '' }),
    leaderboard: timedRequest(client, GetLeaderBoard, { pageSize: 50 }),
  })
}

/** Measures how long small requests take while the server creates the longest response that it allows. */
async function measureDelay(server: TestServer): Promise<boolean> {
  const client = await server.signIn()
  const sendSmallRequest = async () => {
    const start = performance.now()
    await (await fetch(`${server.url}/push/key`)).text()
    return performance.now() - start
  }
  const idleTimes: number[] = []
  for (let i = 0; i < 50; i++) idleTimes.push(await sendSmallRequest())
  const aliases = Array.from({ length: 200 }, (_, i) => `a${i}: username`).join(' ')
  const start = performance.now()
  const endTimes: number[] = []
  const response = client
    .sendQuery(`{ media_feed(first: 1000, config_name: "") { edges { author { ${aliases} } } } }`)
    .finally(() => endTimes.push(performance.now()))
  const loadedTimes: number[] = []
  while (!endTimes.length) loadedTimes.push(await sendSmallRequest())
  if ((await response).errors) throw new Error('The server has rejected the longest response')
  const percentile95 = percentile(loadedTimes, 0.95)
  console.log(`The longest response takes ${((endTimes[0]! - start) / 1000).toFixed(1)} s`)
  console.log(
    `  a small request during that time: 95 % within ${percentile95.toFixed(0)} ms, longest ${percentile(loadedTimes, 0.999).toFixed(0)} ms`,
  )
  console.log(`  a small request alone: 95 % within ${percentile(idleTimes, 0.95).toFixed(0)} ms`)
  return percentile95 < maxWaitMs
}

/**
 * Returns a function that sends the request and measures the time until the response begins. Reading the
 * response is the client's work and doesn't count.
 */
function timedRequest<Variables>(
  client: TestClient,
  operation: Operation<unknown, Variables>,
  variables: Variables,
) {
  return async () => {
    const start = performance.now()
    const response = await client.post(operation.text, variables)
    const durationMs = performance.now() - start
    await response.arrayBuffer()
    return durationMs
  }
}

async function measureRequests(requests: Record<string, () => Promise<number>>): Promise<boolean> {
  let isFast = true
  for (const [name, sendRequest] of Object.entries(requests)) {
    for (let i = 0; i < 10; i++) await sendRequest()
    const times: number[] = []
    for (let i = 0; i < 50; i++) times.push(await sendRequest())
    const median = percentile(times, 0.5)
    isFast &&= median < maxResponseMs
    console.log(`  ${name}: ${median.toFixed(1)} ms, 95 % within ${percentile(times, 0.95).toFixed(1)} ms`)
  }
  return isFast
}

/** Adds pockets directly to the database, because recognising thousands of photos would take too long. */
async function fillPockets(server: TestServer, client: TestClient): Promise<void> {
  const { db } = server.services
  await client.request(SaveScanDraft, { image: await createPhoto(), width, is_demo: false })
  const { use_scan_draft } = await client.request(UseScanDraft, { scan_type: 'POM' })
  const first = use_scan_draft!.scan_id!
  const scans = await Promise.all(
    Array.from({ length: scansPerUser - 1 }, () =>
      fakeRecogniser(randomParts(bricksPerScan)).recognise(Buffer.alloc(0)),
    ),
  )
  db.transaction(() =>
    scans.forEach((bricks, index) => {
      const id = randomUUID()
      db.run(
        `insert into scans (id, user_id, kind, number, name, created_at, photo, photo_width, photo_height, is_demo)
         select ?, user_id, kind, ?, name, created_at, photo, photo_width, photo_height, is_demo
         from scans where id = ?`,
        id,
        index + 2,
        first,
      )
      bricks.forEach((brick, position) =>
        addBrick(db, id, randomUUID(), position, brick, { width: 600, height: 800 }),
      )
      recountBricks(db, id)
    }),
  )
}

interface ExpectedData {
  readonly client: TestClient
  favourites: number
  pockets: number
  copies: number
  removed: number
}

async function measureLoad(server: TestServer): Promise<boolean> {
  const image = await createPhoto(1200, 1600)
  const ideas = [...world().ideas.values()].filter(({ secret }) => !secret)
  const sets = ideas.filter(({ set }) => set)
  const end = Date.now() + loadTestSeconds * 1000
  const times: number[] = []
  const errors: unknown[] = []

  async function timed<T>(response: Promise<T>): Promise<T> {
    const start = performance.now()
    const data = await response
    times.push(performance.now() - start)
    return data
  }

  async function simulateUser(number: number): Promise<ExpectedData> {
    const client = await server.signIn()
    const expected = { client, favourites: 0, pockets: 0, copies: 0, removed: 0 }
    try {
      while (Date.now() < end) {
        await timed(client.request(SaveScanDraft, { image, width, is_demo: false }))
        const { use_scan_draft } = await timed(client.request(UseScanDraft, { scan_type: 'POM' }))
        expected.pockets++
        const scanId = use_scan_draft!.scan_id!
        const { scan_bboxes } = await timed(client.request(PomBBoxByScan, { scanId, width }))
        const parts = [{ part_id: scan_bboxes![0]!.part_id!, is_available: false }]
        await timed(client.request(PomUpdateParts, { scanId, width, parts }))
        expected.removed++
        const feed = { page_size: 16, cursor: '', width, recreateAvatar: false, match_threshold: 0 }
        await timed(client.request(RbrStavlinSnB, { ...feed, data_source: 'POM' }))
        await timed(client.request(TogglePomFavorite, { id: ideas[expected.favourites]!.id }))
        expected.favourites++
        const copies = (expected.copies % 100) + 1
        const set_num = sets[number % sets.length]!.set!.number
        await timed(client.request(UpdatePoMUserSetCount, { set_num, set_count: copies }))
        expected.copies = copies
      }
    } catch (error) {
      errors.push(error)
    }
    return expected
  }

  const users = await Promise.all(Array.from({ length: usersAtOnce }, (_, number) => simulateUser(number)))
  let usersWithLostData = 0
  for (const { client, favourites, pockets, copies, removed } of users) {
    const page = {
      page_size: 0,
      cursor: '',
      width,
      recreateAvatar: false,
      match_threshold: 0,
      topic_id: 'saved',
    }
    const feed = await client.request(RbrStavlinSnB, page)
    const scans = (await client.request(PomScansSummary, { width })).user_scans_summary!
    const { user } = await client.request(GetCollectionFeed, { cursor: '', limit: 1, width })
    const actual = {
      favourites: feed.rbr_stavlin_snb!.totalCount,
      pockets: scans.length,
      copies: user!.rbr_sets!.edges![0]?.user_inventory_count ?? 0,
      removed: scans.reduce((sum, scan) => sum + scan!.total_parts_all! - scan!.total_parts!, 0),
    }
    const isComplete = JSON.stringify(actual) === JSON.stringify({ favourites, pockets, copies, removed })
    if (!isComplete) usersWithLostData++
  }
  console.log(`${usersAtOnce} users at the same time for ${loadTestSeconds} s`)
  console.log(`  ${times.length} responses, half of them within ${percentile(times, 0.5).toFixed(0)} ms`)
  console.log(`  ${errors.length} errors, ${usersWithLostData} users with lost writes`)
  if (errors.length) console.log(errors[0])
  return !errors.length && !usersWithLostData
}

/**
 * Doubles the number of active users until 5 % of the responses are slow. The simulated users run in this
 * process too, so their work is part of the measured times.
 */
async function measureUsers(server: TestServer): Promise<void> {
  const clients = await Promise.all(Array.from({ length: 100 }, () => server.signIn()))
  const idea = [...world().ideas.values()].find(({ partCount }) => partCount > 100)!
  const person = world().people[0]!.id
  const pictureOptions = { width, recreateAvatar: false }
  const ideas = { page_size: 16, cursor: '', match_threshold: 0, ...pictureOptions }
  const actions: ((client: TestClient) => Promise<unknown>)[] = [
    (client) => client.request(RbrStavlinSnB, ideas),
    (client) => client.request(GetPocketIdea, { itemId: idea.id, ...pictureOptions }),
    (client) => client.request(TogglePomFavorite, { id: idea.id }),
    (client) => client.request(UserPartsData, { width }),
    (client) =>
      client.request(GetMediaFeed, { limit: 15, config_name: 'pom_mediafeed_ordered', ...pictureOptions }),
    (client) => client.request(GetPublicUserProfile, { userId: person, ...pictureOptions }),
  ]
  for (const act of actions) await act(clients[0]!)
  console.log(`Users with an action every ${thinkTimeMs / 1000} s`)
  for (let users = 250; ; users *= 2) {
    const end = Date.now() + (isShort ? thinkTimeMs : 3 * thinkTimeMs)
    const times: number[] = []
    const simulateUser = async (client: TestClient) => {
      await wait(Math.random() * thinkTimeMs)
      while (Date.now() < end) {
        const start = performance.now()
        await actions[Math.floor(Math.random() * actions.length)]!(client)
        times.push(performance.now() - start)
        await wait(thinkTimeMs * (0.5 + Math.random()))
      }
    }
    await Promise.all(
      Array.from({ length: users }, (_, number) => simulateUser(clients[number % clients.length]!)),
    )
    const percentile95 = percentile(times, 0.95)
    console.log(
      `  ${users}: half of the responses within ${percentile(times, 0.5).toFixed(0)} ms, 95 % within ${percentile95.toFixed(0)} ms`,
    )
    if (percentile95 > maxUserResponseMs) return
  }
}

/** Returns the value that `fraction` of the values don't exceed. Sorts `values`. */
function percentile(values: number[], fraction: number): number {
  return values.sort((a, b) => a - b)[Math.floor(values.length * fraction)] ?? 0
}
