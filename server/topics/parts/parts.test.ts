import { afterAll, beforeAll, expect, test } from 'vitest'
import { GetPomPartCatalog, PomPartsSummary } from '../../../src/features/catalogue/operations.generated'
import { PomBBoxByScan, PomUpdateParts } from '../../../src/features/pile/operations.generated'
import { SaveScanDraft, UseScanDraft } from '../../../src/features/scanner/operations.generated'
import { photo, seeing, startTestServer, type Client, type TestServer } from '../../testing/test-server'

const width = 327
let server: TestServer
let client: Client
beforeAll(async () => {
  server = await startTestServer({ recogniser: seeing(['3001', '3001', '3003']) })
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
  const { pom_part_catalog } = await client.ask(GetPomPartCatalog, { searchQuery })
  expect(pom_part_catalog!.categorized_results.map((one) => one!.name)).toContain(category)
  expect(pom_part_catalog!.categorized_results.length).toBeLessThan(5)
})

test('a search for a mere mark finds nothing, an empty one everything', async () => {
  const sizes = await Promise.all(
    ['?', ' '].map(async (searchQuery) => {
      const { pom_part_catalog } = await client.ask(GetPomPartCatalog, { searchQuery })
      return pom_part_catalog!.categorized_results.length
    }),
  )
  expect(sizes).toEqual([0, expect.any(Number)])
  expect(sizes[1]).toBeGreaterThan(10)
})

test('the own parts are shown in the colour that there is most of, with a picture that exists', async () => {
  await client.ask(SaveScanDraft, { image: await photo(), width, is_demo: false })
  const scanId = (await client.ask(UseScanDraft, { scan_type: 'POM' })).use_scan_draft!.scan_id!
  const { scan_bboxes } = await client.ask(PomBBoxByScan, { scanId, width })
  const parts = scan_bboxes!.map((part) => ({ part_id: part!.part_id!, color_name: 'Reds' }))
  await client.ask(PomUpdateParts, { scanId, width, parts })

  const { user_parts_summary } = await client.ask(PomPartsSummary, { width })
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
