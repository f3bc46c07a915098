import { afterAll, beforeAll, expect, test } from 'vitest'
import {
  GetRbrStavlinFeedFilters,
  RbrStavlinSnB,
  TogglePomFavorite,
} from '../../../src/features/ideas/operations.generated'
import { UpdatePomInstructionProgress } from '../../../src/features/instructions/operations.generated'
import { SaveScanDraft, UseScanDraft } from '../../../src/features/scanner/operations.generated'
import { world, type Idea } from '../../bricks/world'
import {
  createPhoto,
  fakeRecogniser,
  startTestServer,
  type TestClient,
  type TestServer,
} from '../../testing/test-server'

const width = 327
const ideas = [...world().ideas.values()].filter(({ secret }) => !secret)

let server: TestServer
let clockOffsetMs = 0
let pile: string[] = []
beforeAll(async () => {
  server = await startTestServer({
    recogniser: { ...fakeRecogniser([]), recognise: (picture) => fakeRecogniser(pile).recognise(picture) },
    now: () => new Date(Date.now() + (clockOffsetMs += 1000)),
  })
})
afterAll(() => server.close())

async function scan(client: TestClient, ...bricks: string[]) {
  pile = bricks
  await client.request(SaveScanDraft, { image: await createPhoto(), width, is_demo: false })
  await client.request(UseScanDraft, { scan_type: 'CURRENT' })
}

async function feed(client: TestClient, topic_id: string, match_threshold: number, more: object = {}) {
  const variables = { page_size: 100, cursor: '', width, recreateAvatar: false, match_threshold, topic_id }
  const response = await client.request(RbrStavlinSnB, { ...variables, data_source: 'CURRENT', ...more })
  const { edges, ...page } = response.rbr_stavlin_snb!
  return { ...page, nodes: edges.map((edge) => edge!.node), ids: edges.map((edge) => edge!.node.id!) }
}

test('all saved and half-built ideas are listed, newest first, whatever the filters are', async () => {
  const client = await server.signIn()
  const chosen = ideas.slice(0, 5).map(({ id }) => id)
  for (const id of chosen) await client.request(TogglePomFavorite, { id })
  for (const id of chosen) await client.request(UpdatePomInstructionProgress, { id, pageNumber: 0 })
  const newestFirst = chosen.toReversed()
  const strictFilter = { buildable_size: 'LARGE' as const }
  for (const group of ['saved', 'recent']) {
    expect(await feed(client, group, 1, strictFilter)).toMatchObject({ totalCount: 5, ids: newestFirst })

    // If the user removes an idea or continues to build it, the next page must not skip or repeat other
    // ideas.
    const first = await feed(client, group, 1, { page_size: 2 })
    if (group === 'saved') await client.request(TogglePomFavorite, { id: first.ids[1]! })
    else await client.request(UpdatePomInstructionProgress, { id: first.ids[1]!, pageNumber: 0 })
    const next = await feed(client, group, 1, { page_size: 9, cursor: first.pageInfo.endCursor! })
    expect([...first.ids, ...next.ids]).toEqual(newestFirst)
    expect(next.pageInfo.hasNextPage).toBe(false)
  }
  const filters = await client.request(GetRbrStavlinFeedFilters, { matchThreshold: 1, width })
  expect(filters.rbr_stavlin_feed_filters!.map((group) => group!.id)).toEqual(['saved', 'recent'])
})

test('if the pile is not enough for any idea, those with the fewest missing parts come first', async () => {
  const client = await server.signIn()
  await scan(client, '3001', '3001', '3003')
  expect((await feed(client, '', 0.8)).totalCount).toBe(0)
  const { nodes } = await feed(client, '', 0)
  const shares = nodes.map((node) => node.user_parts!.user_part_count! / node.part_count!)
  expect(shares[0]).toBeGreaterThan(0)
  expect(shares).toEqual(shares.toSorted((a, b) => b - a))
})

test('a few bricks first lead to ideas that can be finished, of all genres, and many bricks to large ideas', async () => {
  const client = await server.signIn()
  const turtle = ideas.find(({ slug }) => slug === 'turtle')!
  const handful = [
    ...turtle.parts.flatMap(({ part, quantity }) => Array<string>(quantity).fill(part)).slice(1),
    ...[
      '3001',
      '3001',
      '3003',
      '3003',
      '3004',
      '3004',
      '3005',
      '3010',
      '3020',
      '3023',
      '3023',
      '3023',
      '3024',
    ],
  ]
  const read = async (bricks: string[]) => {
    await scan(client, ...bricks)
    return (await feed(client, '', 0.8)).ids.map((id) => ideas.find((idea) => idea.id === id)!)
  }
  // One brick of the turtle is missing in `handful`, so all ideas that the user can finish come before the
  // turtle.
  const small = await read(handful)
  const finishable = small.slice(0, small.indexOf(turtle))
  const genres = new Set(finishable.map(({ genre }) => genre))
  expect(genres.size).toBeGreaterThan(5)
  expect(new Set(finishable.slice(0, genres.size).map(({ genre }) => genre))).toEqual(genres)

  const large = await read([...handful, ...Array<string>(100).fill('4477')])
  const sizes = large.slice(0, large.indexOf(turtle)).map(({ partCount }) => partCount)
  expect(Math.min(...sizes)).toBeGreaterThan(6)
})

test('plain ideas only come first if there is little else to build', async () => {
  const client = await server.signIn()
  const find = (name: string) => ideas.find(({ slug }) => slug === name)!
  const bricksOf = (idea: Idea) =>
    idea.parts.flatMap(({ part, quantity }) => Array<string>(quantity).fill(part))
  const [bunk, heart] = [find('top-bunk-is-mine'), find('heart-on-a-plate')]
  const read = async (bricks: string[]) => {
    await scan(client, ...bricks, ...Array<string>(100).fill('4477'))
    return (await feed(client, '', 0.8)).ids
  }
  expect((await read(bricksOf(bunk)))[0]).toBe(bunk.id)

  // The heart has fewer bricks than the bunk bed, but comes first because it has more different ones.
  expect(bunk.partCount).toBeGreaterThan(heart.partCount)
  const mixed = await read([...bricksOf(bunk), ...bricksOf(heart)])
  expect(mixed).toContain(bunk.id)
  expect(mixed.indexOf(heart.id)).toBeLessThan(mixed.indexOf(bunk.id))
})
