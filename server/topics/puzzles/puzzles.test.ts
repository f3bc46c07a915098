import { afterAll, beforeAll, expect, test } from 'vitest'
import { MergeProfiles } from '../../../src/core/session/operations.generated'
import {
  GetPuzzle,
  GetPuzzleCollections,
  GetPuzzleOnboarding,
  GetPuzzlesFeed,
  SavePuzzleSolution,
  ViewPuzzleSolutions,
} from '../../../src/features/puzzles/operations.generated'
import { SaveScanDraft, UseScanDraft } from '../../../src/features/scanner/operations.generated'
import { world } from '../../bricks/world'
import { HttpRequest } from '../../http/request'
import {
  createPhoto,
  fakeRecogniser,
  startTestServer,
  type TestClient,
  type TestServer,
} from '../../testing/test-server'
import { lessonRoute } from './lesson'

const width = 327
const albums = world().albums
const [firstAlbum, secondAlbum] = [albums[0]!.puzzles, albums[1]!.puzzles]
const partsFor = (puzzles: typeof firstAlbum) =>
  puzzles.flatMap(({ ideaId }) =>
    world()
      .ideas.get(ideaId)!
      .parts.flatMap(({ part, quantity }) => Array.from({ length: quantity }, () => part)),
  )

let server: TestServer
let image: string
/** Part numbers that the recogniser finds in the next photos. */
let pile: string[] = []
beforeAll(async () => {
  const recogniser = fakeRecogniser([])
  server = await startTestServer({
    recogniser: { ...recogniser, recognise: (photo) => fakeRecogniser(pile).recognise(photo) },
  })
  image = await createPhoto()
})
afterAll(() => server.close())

async function scan(client: TestClient, parts: string[]): Promise<void> {
  pile = parts
  await client.request(SaveScanDraft, { image, is_demo: false, width })
}

async function feedOf(client: TestClient, dataSource: 'DRAFT' | 'CURRENT') {
  const feed = (await client.request(GetPuzzlesFeed, { dataSource, width })).rbr_stavlin_puzzles_feed!
  return { ...feed, ids: feed.puzzles!.map((card) => card!.puzzle!.id) }
}

async function deal(client: TestClient, parts: string[]) {
  await scan(client, parts)
  await client.request(UseScanDraft, { scan_type: 'CURRENT' })
  return feedOf(client, 'CURRENT')
}

test('a pile leads to the puzzles that it is enough for, deck by deck', async () => {
  const client = await server.signIn()
  expect(await feedOf(client, 'CURRENT')).toMatchObject({ total_count: 0, unsolved_count: 0, ids: [] })

  await scan(client, partsFor([...firstAlbum, ...secondAlbum]))
  const draft = await feedOf(client, 'DRAFT')
  expect(draft.total_count).toBeGreaterThanOrEqual(firstAlbum.length + secondAlbum.length)
  expect((await feedOf(client, 'CURRENT')).total_count).toBe(0)
  await client.request(UseScanDraft, { scan_type: 'CURRENT' })
  const start = await feedOf(client, 'CURRENT')
  expect(start.ids).toEqual(firstAlbum.map(({ id }) => id))
  expect(start.next_page_puzzles).toHaveLength(secondAlbum.length)
  expect(start.is_onboarding_completed).toBe(false)
  for (const { puzzle_back } of start.puzzles as { puzzle_back: { active_img: string } }[])
    expect((await fetch(puzzle_back.active_img)).status).toBe(200)

  for (const { id } of firstAlbum)
    await client.request(SavePuzzleSolution, { puzzleId: id, progress: 'SOLVED', width })
  const next = await feedOf(client, 'CURRENT')
  expect(next).toMatchObject({
    total_count: start.total_count,
    unsolved_count: start.unsolved_count - firstAlbum.length,
    is_onboarding_completed: true,
    ids: secondAlbum.map(({ id }) => id),
  })
})

test('a started puzzle comes first if the pile has its bricks, and otherwise does not delay others', async () => {
  const client = await server.signIn()
  const begunPuzzle = secondAlbum[1]!.id
  await client.request(SavePuzzleSolution, { puzzleId: begunPuzzle, progress: 'SOLVING', width })
  const { ids } = await deal(client, partsFor([firstAlbum[0]!]))
  expect(ids).toContain(firstAlbum[0]!.id)
  expect(ids).not.toContain(begunPuzzle)
  expect((await deal(client, partsFor([...firstAlbum, ...secondAlbum]))).ids).toContain(begunPuzzle)
  const { rbr_puzzle } = await client.request(GetPuzzle, { id: begunPuzzle, width })
  expect(rbr_puzzle!.solution!.progress).toBe('solving')
})

test('merging an account keeps the hints of a puzzle, unless the other account is further', async () => {
  const [from, to] = [await server.signIn(), await server.signIn()]
  const [begunByBoth, solvedByOne] = firstAlbum.map(({ id }) => id) as [string, string]
  const save = (client: TestClient, puzzleId: string, progress: 'SOLVING' | 'SOLVED', clientHints: string) =>
    client.request(SavePuzzleSolution, { puzzleId, progress, clientHints, width })
  for (const puzzleId of [begunByBoth, solvedByOne]) await save(to, puzzleId, 'SOLVING', '{"own":1}')
  await save(from, begunByBoth, 'SOLVING', '{"other":1}')
  await save(from, solvedByOne, 'SOLVED', '{"other":1}')

  await to.request(MergeProfiles, { sourceToken: from.token, targetToken: to.token })
  const solutionOf = async (id: string) => (await to.request(GetPuzzle, { id, width })).rbr_puzzle!.solution
  expect(await solutionOf(begunByBoth)).toMatchObject({ progress: 'solving', used_hints: '{"own":1}' })
  expect(await solutionOf(solvedByOne)).toMatchObject({ progress: 'solved', used_hints: '{"other":1}' })
})

test('four cards are dealt at a time, only if the pile has all their bricks, and a new scan starts a new round', async () => {
  const client = await server.signIn()
  const solve = (puzzleId: string) =>
    client.request(SavePuzzleSolution, { puzzleId, progress: 'SOLVED', width })
  const partsOfFirst = partsFor([firstAlbum[0]!])
  expect((await deal(client, partsOfFirst.slice(1))).ids).not.toContain(firstAlbum[0]!.id)

  // The four cards can come from different albums.
  const pile = partsFor([firstAlbum[0]!, secondAlbum[0]!, ...albums[2]!.puzzles])
  const dealt = await deal(client, pile)
  expect(dealt.ids).toHaveLength(4)
  expect(dealt.next_page_puzzles!.length).toBeGreaterThan(0)
  await solve(dealt.ids[1]!)
  expect((await feedOf(client, 'CURRENT')).ids).toEqual(dealt.ids)
  const nextDeal = await deal(client, pile)
  expect(nextDeal.ids).toHaveLength(4)
  expect(nextDeal.ids).not.toContain(dealt.ids[1])
})

test('saving a solution only changes the given fields, and the id alone removes the photo', async () => {
  const client = await server.signIn()
  const puzzleId = firstAlbum[0]!.id
  const save = async (changes: object) =>
    (await client.request(SavePuzzleSolution, { puzzleId, width, ...changes })).update_puzzle_solution!
      .puzzle!.solution!
  const hints = '{"SILHOUETTE":{"isUsed":true}}'
  await save({ progress: 'SOLVING' })
  expect(await save({ clientHints: hints })).toMatchObject({
    progress: 'solving',
    used_hints: hints,
    media: null,
  })
  const solved = await save({ progress: 'SOLVED', image })
  expect(solved).toMatchObject({ progress: 'solved', used_hints: hints })
  // A phone that was offline may report older progress later.
  expect(await save({ progress: 'SOLVING' })).toMatchObject({ progress: 'solved' })
  const { url } = solved.media!.main_image!
  expect((await fetch(url!)).status).toBe(200)
  expect(await save({})).toMatchObject({ progress: 'solved', used_hints: hints, media: null })
  expect((await fetch(url!)).status).toBe(404)
  const other = await server.signIn()
  expect((await other.request(GetPuzzle, { id: puzzleId, width })).rbr_puzzle!.solution!.progress).toBe(
    'not_started',
  )
  for (const wrong of [{ clientHints: '[]' }, { clientHints: 'x' }, { image: 'eA==' }, { puzzleId: 'none' }])
    await expect(save(wrong)).rejects.toThrow(/BAD_USER_INPUT|NOT_FOUND/)
})

test('albums contain solved puzzles, and mark new ones until the user has looked at them', async () => {
  const client = await server.signIn()
  const reader = await server.signIn()
  const userId = await client.readUserId()
  const readAlbums = async (viewer: TestClient) =>
    (await viewer.request(GetPuzzleCollections, { first: 16, after: '', userId, width }))
      .rbr_puzzle_collections!
  expect(await readAlbums(client)).toMatchObject({
    totalCount: 0,
    total_solved_puzzles: 0,
    has_unviewed_cards: false,
  })
  await client.request(SavePuzzleSolution, { puzzleId: secondAlbum[0]!.id, progress: 'SOLVED', image, width })
  const found = await readAlbums(client)
  expect(found).toMatchObject({ totalCount: 1, total_solved_puzzles: 1, has_unviewed_cards: true })
  expect(found.collections![0]).toMatchObject({ name: albums[1]!.name })
  expect(found.collections![0]!.puzzles).toHaveLength(secondAlbum.length)
  await client.request(ViewPuzzleSolutions, {})
  expect((await readAlbums(client)).has_unviewed_cards).toBe(false)

  // Other users see which puzzles are solved, but not the photos.
  await client.request(SavePuzzleSolution, {
    puzzleId: secondAlbum[1]!.id,
    progress: 'SOLVING',
    image,
    width,
  })
  const readAsOther = async () => {
    const { collections, ...counts } = await readAlbums(reader)
    expect(counts).toMatchObject({ total_solved_puzzles: 1, has_unviewed_cards: false })
    return collections![0]!.puzzles!.slice(0, 2).map((puzzle) => puzzle!.solution!)
  }
  expect(await readAsOther()).toMatchObject([
    { progress: 'solved', media: null },
    { progress: 'not_started' },
  ])
  expect((await readAlbums(client)).collections![0]!.puzzles![0]!.solution!.media).not.toBeNull()
})

test('the first puzzle is explained with its own bricks, but without its outline, which is a hint', async () => {
  const client = await server.signIn()
  const lessonOf = async (id: string) => {
    const { puzzle } = await client.request(GetPuzzleOnboarding, { id })
    const pictures = puzzle!.onboarding_assets!.map(async (asset) => {
      const response = await fetch(asset!.step_img_url!)
      expect(response.headers.get('content-type')).toBe('image/webp')
      return [asset!.step_number, Buffer.from(await response.arrayBuffer()).toString('base64')] as const
    })
    return new Map(await Promise.all(pictures))
  }
  const [one, other] = [await lessonOf(firstAlbum[0]!.id), await lessonOf(firstAlbum[2]!.id)]
  expect([...one.keys()]).toEqual([2, 3, 4, 5, 6])
  expect([...one.keys()].filter((step) => one.get(step) === other.get(step))).toEqual([4, 6])
  expect((await fetch(`${server.url}/puzzles/none/lesson/2.webp`)).status).toBe(404)
})

test('a lesson picture does not wait for all those that another client requests', async () => {
  const request = async (address: string, id: string, step: number) => {
    const httpRequest = new HttpRequest('GET', server.url, new Headers(), address)
    return lessonRoute.handle(httpRequest, server.services, { id, step: `${step}.webp` })
  }
  const ids = albums.flatMap(({ puzzles }) => puzzles.map(({ id }) => id)).slice(-60)
  let drawn = 0
  const flood = ids.map((id) => request('1.2.3.4', id, 3).then(() => drawn++))
  expect((await request('5.6.7.8', ids.at(-1)!, 3))!.status).toBe(200)
  expect(drawn).toBeLessThan(6)
  await Promise.all(flood)
})
