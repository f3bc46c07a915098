import { afterAll, beforeAll, expect, test } from 'vitest'
import {
  GetPomPartCatalog,
  PomPartsSummary,
  PomSearchParts,
} from '../../../src/features/catalogue/operations.generated'
import { PomBBoxByScan, PomUpdateParts } from '../../../src/features/pile/operations.generated'
import { SaveScanDraft, UseScanDraft } from '../../../src/features/scanner/operations.generated'
import { MergeProfiles } from '../../../src/core/session/operations.generated'
import { UpdatePoMUserSetCount } from '../../../src/features/ideas/idea-page/operations.generated'
import { TogglePomFavorite } from '../../../src/features/ideas/operations.generated'
import { world } from '../../bricks/world'
import {
  TestClient,
  photo,
  fakeRecogniser,
  startTestServer,
  type TestServer,
} from '../../testing/test-server'

const width = 327
let server: TestServer
let client: TestClient
beforeAll(async () => {
  server = await startTestServer({ recogniser: fakeRecogniser(['3001', '3001', '3003']) })
  client = await server.signIn()
})
afterAll(() => server.close())

test.each([
  ['3001', 'Bricks'],
  ['brick 2 x 4', 'Bricks'],
  ['brick 2x', 'Bricks'],
  ['räder', 'Wheels'],
  ['Schräg', 'Slopes'],
  ['колеса', 'Wheels'],
  ['轮', 'Wheels'],
  ['Reifen', 'Wheels'],
  ['Zahnrad', 'Beams and Axles'],
])('a part is found by "%s"', async (searchQuery, category) => {
  const { pom_part_catalog } = await client.request(GetPomPartCatalog, { searchQuery })
  expect(pom_part_catalog!.categorized_results.map((one) => one!.name)).toContain(category)
  expect(pom_part_catalog!.categorized_results.length).toBeLessThan(5)
})

const twoByFour = ['3001', '3020', '87079']

test.each([
  ['red 2x4', twoByFour],
  ['4x2', twoByFour],
  ['2 by 4', twoByFour],
  ['flat 2x4', ['3020', '87079']],
  ['dark grey brick 2*4', ['3001']],
  ['roter Stein 4x2', ['3001']],
  ['hellgrüne Platte 2 mal 4', ['3020']],
  ['ladrillo rojo 2 por 4', ['3001']],
  ['brique bleue foncée 4 par 2', ['3001']],
  ['синяя пластина 2х4', ['3020']],
  ['кирпичик тёмно-серый 4 на 2', ['3001']],
  ['红色2x4的砖块', ['3001']],
  ['深蓝板2乘4', ['3020']],
])(
  'whoever looks for "%s" finds it, whatever its colour and whichever side comes first',
  async (words, expected) => {
    const { part_search } = await client.request(PomSearchParts, { searchQuery: words, first: 200, width })
    const found = part_search!.edges!.map((part) => part!.part_num)
    expect(found).toEqual(expect.arrayContaining(expected))
    expect(found.length).toBeLessThan(15)
  },
)

test('a search for a mere mark finds nothing, an empty one everything', async () => {
  const sizes = await Promise.all(
    ['?', ' '].map(async (searchQuery) => {
      const { pom_part_catalog } = await client.request(GetPomPartCatalog, { searchQuery })
      return pom_part_catalog!.categorized_results.length
    }),
  )
  expect(sizes).toEqual([0, expect.any(Number)])
  expect(sizes[1]).toBeGreaterThan(10)
})

test('the own parts are shown in the colour that there is most of, with a picture that exists', async () => {
  await client.request(SaveScanDraft, { image: await photo(), width, is_demo: false })
  const scanId = (await client.request(UseScanDraft, { scan_type: 'POM' })).use_scan_draft!.scan_id!
  const { scan_bboxes } = await client.request(PomBBoxByScan, { scanId, width })
  const parts = scan_bboxes!.map((part) => ({ part_id: part!.part_id!, color_name: 'Reds' }))
  await client.request(PomUpdateParts, { scanId, width, parts })

  const { user_parts_summary } = await client.request(PomPartsSummary, { width })
  const own = user_parts_summary!.categorized_results!.flatMap((category) => category!.parts!)
  expect(own).toMatchObject([
    { part_num: '3003', user_quantity: 1 },
    { part_num: '3001', user_quantity: 2 },
  ])
  for (const part of own) {
    const { url } = part!.media!.main_image!
    expect(url).toMatch(/parts\/300[13]\/(dark-)?red\.webp/)
    expect((await fetch(url!)).status).toBe(200)
  }
})

test('each answer tells when the bricks have changed, on whichever phone, and what they had no part in', async () => {
  const phone = await server.signIn()
  const other = new TestClient(phone.url, phone.token)
  let known: Partial<Record<string, number>> = {}
  /** Where the bricks are others than at the last question. Numbers only rise: so the phone sees which answer is older. */
  const changed = async () => {
    const { data, extensions } = await phone.sendQuery(`{
      user_parts_data {
        current_scan { last_change }
        multiscan { last_change }
        user_sets { last_change }
      }
    }`)
    const { parts = {} } = extensions!
    const { CURRENT, POM: last_change = null, COLLECTION = null } = parts
    expect(data).toEqual({
      user_parts_data: {
        current_scan: CURRENT ? { last_change: CURRENT } : null,
        multiscan: { last_change },
        user_sets: { last_change: COLLECTION },
      },
    })
    const sources = Object.keys(parts).filter((source) => parts[source] !== known[source])
    for (const source of sources) expect(parts[source]).toBeGreaterThan(known[source] ?? 0)
    known = parts
    return sources
  }
  const scan = async (scan_type: 'CURRENT' | 'POM') => {
    await other.request(SaveScanDraft, { image: await photo(), width, is_demo: false })
    expect(await changed()).toEqual([])
    return (await other.request(UseScanDraft, { scan_type })).use_scan_draft!.scan_id!
  }

  const scanId = await scan('CURRENT')
  expect(await changed()).toEqual(['CURRENT'])
  const { scan_bboxes } = await other.request(PomBBoxByScan, { scanId, width })
  expect(await changed()).toEqual([])
  const parts = [{ part_id: scan_bboxes![0]!.part_id!, part_num: '3002' }]
  await other.request(PomUpdateParts, { scanId, width, parts })
  expect(await changed()).toEqual(['CURRENT'])
  await scan('POM')
  expect(await changed()).toEqual(['POM'])
  const set = [...world().ideas.values()].find((idea) => idea.set && !idea.secret)!
  for (const set_count of [2, 1, 0]) {
    await other.request(UpdatePoMUserSetCount, { set_num: set.set!.number, set_count })
    expect(await changed()).toEqual(['COLLECTION'])
  }
  await other.request(TogglePomFavorite, { id: set.id })
  expect(await changed()).toEqual([])

  // Who signs in where there are bricks already brings theirs along.
  const account = await server.signIn()
  await account.request(SaveScanDraft, { image: await photo(), width, is_demo: false })
  await account.request(UseScanDraft, { scan_type: 'CURRENT' })
  await account.request(MergeProfiles, { sourceToken: account.token, targetToken: phone.token })
  expect(await changed()).toContain('CURRENT')
})

test('a long answer knows nothing of bricks that came while it was made', async () => {
  const phone = await server.signIn()
  const numbers = Array.from({ length: 40 }, (_, i) => `a${i}: part_num`).join(' ')
  const answer = phone.sendQuery(`{
    user_parts_data { user_sets { total_set_count } }
    rbr_stavlin_snb(first: 1000, match_threshold: 0) { edges { node { parts { ${numbers} } } } }
  }`)
  const { number } = [...world().ideas.values()].find((idea) => idea.set && !idea.secret)!.set!
  await phone.request(UpdatePoMUserSetCount, { set_num: number, set_count: 1 })
  const { data, extensions } = await answer
  const { user_sets } = (data as { user_parts_data: { user_sets: { total_set_count: number } } })
    .user_parts_data
  expect(extensions!.parts).toEqual(user_sets.total_set_count ? { COLLECTION: expect.any(Number) } : {})
})
