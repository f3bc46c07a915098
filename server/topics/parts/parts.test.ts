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
  createPhoto,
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
  ['fleur', 'Plants'],
  ['Tasse', 'Figures'],
  ['oeil', 'Round Plates'],
  ['yeux', 'Round Plates'],
  ['Halbkreis', 'Tiles'],
  ['pince', 'Clips and Bars'],
  ['клипса', 'Clips and Bars'],
  ['圆板', 'Round Plates'],
  ['Schrägstein 4x1', 'Curved Slopes'],
  ['斜面砖4x1', 'Curved Slopes'],
  ['Bogenstein', 'Curved Slopes'],
])('a part is found by "%s"', async (searchQuery, category) => {
  const { pom_part_catalog } = await client.request(GetPomPartCatalog, { searchQuery })
  expect(pom_part_catalog!.categorized_results.map((one) => one!.name)).toContain(category)
  expect(pom_part_catalog!.categorized_results.length).toBeLessThan(5)
})

test.each([
  ['cone', '4589'],
  ['Tür', '60616'],
  ['cheese slope', '54200'],
  ['jumper', '3794'],
  ['windshield', '3823'],
  ['liftarm 5', '32316'],
  ['Rundplatte 2x2', '4032'],
  ['runder Stein', '3062b'],
  ['Schräge', '54200'],
  ['Technik Zahnrad', '3647'],
  ['флаг', '44676'],
  ['47905', '87087'],
  ['a red 2x4', '3001'],
  ['eine blaue 1x2 Platte', '3023'],
  ['axle 3L', '4519'],
  ['带夹子的杆', '48729b'],
  ['带孔的砖块', '6541'],
])('the first part found by "%s" is %s', async (searchQuery, expected) => {
  const { pom_part_catalog } = await client.request(GetPomPartCatalog, { searchQuery })
  expect(pom_part_catalog!.categorized_results[0]?.parts?.[0]?.part_num).toBe(expected)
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
])('a search for "%s" ignores colours and the order of the sides', async (words, expected) => {
  const { part_search } = await client.request(PomSearchParts, { searchQuery: words, first: 200, width })
  const found = part_search!.edges!.map((part) => part!.part_num)
  expect(found).toEqual(expect.arrayContaining(expected))
  expect(found.length).toBeLessThan(15)
})

test('a search for "?" finds nothing, an empty search finds everything', async () => {
  const sizes = await Promise.all(
    ['?', ' '].map(async (searchQuery) => {
      const { pom_part_catalog } = await client.request(GetPomPartCatalog, { searchQuery })
      return pom_part_catalog!.categorized_results.length
    }),
  )
  expect(sizes).toEqual([0, expect.any(Number)])
  expect(sizes[1]).toBeGreaterThan(10)
})

test("the user's parts are shown in their most frequent colour, with an existing picture", async () => {
  await client.request(SaveScanDraft, { image: await createPhoto(), width, is_demo: false })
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

test("each response says when the user's parts were last changed, on any phone", async () => {
  const phone = await server.signIn()
  const otherPhone = new TestClient(phone.url, phone.token)
  let lastVersions: Partial<Record<string, number>> = {}
  /**
   * Returns the sources whose bricks have changed since the last call. Also checks that their versions have
   * increased, because versions tell the phone which of two responses is newer.
   */
  const findChangedSources = async () => {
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
    const sources = Object.keys(parts).filter((source) => parts[source] !== lastVersions[source])
    for (const source of sources) expect(parts[source]).toBeGreaterThan(lastVersions[source] ?? 0)
    lastVersions = parts
    return sources
  }
  const scan = async (scan_type: 'CURRENT' | 'POM') => {
    await otherPhone.request(SaveScanDraft, { image: await createPhoto(), width, is_demo: false })
    expect(await findChangedSources()).toEqual([])
    return (await otherPhone.request(UseScanDraft, { scan_type })).use_scan_draft!.scan_id!
  }

  const scanId = await scan('CURRENT')
  expect(await findChangedSources()).toEqual(['CURRENT'])
  const { scan_bboxes } = await otherPhone.request(PomBBoxByScan, { scanId, width })
  expect(await findChangedSources()).toEqual([])
  const parts = [{ part_id: scan_bboxes![0]!.part_id!, part_num: '3002' }]
  await otherPhone.request(PomUpdateParts, { scanId, width, parts })
  expect(await findChangedSources()).toEqual(['CURRENT'])
  await scan('POM')
  expect(await findChangedSources()).toEqual(['POM'])
  const set = [...world().ideas.values()].find((idea) => idea.set && !idea.secret)!
  for (const set_count of [2, 1, 0]) {
    await otherPhone.request(UpdatePoMUserSetCount, { set_num: set.set!.number, set_count })
    expect(await findChangedSources()).toEqual(['COLLECTION'])
  }
  await otherPhone.request(TogglePomFavorite, { id: set.id })
  expect(await findChangedSources()).toEqual([])

  // Merging another user into this one adds that user's bricks.
  const account = await server.signIn()
  await account.request(SaveScanDraft, { image: await createPhoto(), width, is_demo: false })
  await account.request(UseScanDraft, { scan_type: 'CURRENT' })
  await account.request(MergeProfiles, { sourceToken: account.token, targetToken: phone.token })
  expect(await findChangedSources()).toContain('CURRENT')
})

test('a long response does not claim to know parts that were added while it was created', async () => {
  const phone = await server.signIn()
  const numbers = Array.from({ length: 40 }, (_, i) => `a${i}: part_num`).join(' ')
  const response = phone.sendQuery(`{
    user_parts_data { user_sets { total_set_count } }
    rbr_stavlin_snb(first: 1000, match_threshold: 0) { edges { node { parts { ${numbers} } } } }
  }`)
  const { number } = [...world().ideas.values()].find((idea) => idea.set && !idea.secret)!.set!
  await phone.request(UpdatePoMUserSetCount, { set_num: number, set_count: 1 })
  const { data, extensions } = await response
  const { user_sets } = (data as { user_parts_data: { user_sets: { total_set_count: number } } })
    .user_parts_data
  expect(extensions!.parts).toEqual(user_sets.total_set_count ? { COLLECTION: expect.any(Number) } : {})
})
