import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { PomPartsSummary } from '../../src/features/catalogue/operations.generated'
import { GetUserPartsForIdea } from '../../src/features/ideas/idea-page/operations.generated'
import { RbrStavlinSnB } from '../../src/features/ideas/operations.generated'
import { PomBBoxByScan } from '../../src/features/pile/operations.generated'
import { SaveScanDraft, UseScanDraft } from '../../src/features/scanner/operations.generated'
import { world } from '../bricks/world'
import type { Context } from '../context'
import {
  createPhoto,
  fakeRecogniser,
  startTestServer,
  type TestClient,
  type TestServer,
} from '../testing/test-server'
import { scanIdBatches, type ScanRow } from './scans/scan'

const width = 327
const pocketCount = 400
const idea = [...world().ideas.values()].find(({ secret, partCount }) => !secret && partCount > 10)!
const { part } = idea.parts[0]!

let server: TestServer
let collector: TestClient
beforeAll(async () => {
  server = await startTestServer({ recogniser: fakeRecogniser(Array.from({ length: 250 }, () => part)) })
  collector = await server.signIn()
  await collector.request(SaveScanDraft, { image: await createPhoto(), width, is_demo: false })
  const { scan_id } = (await collector.request(UseScanDraft, { scan_type: 'POM' })).use_scan_draft!
  const { db } = server.services
  const copy = (table: string, overrides: Record<string, string>, condition: string) => {
    const columns = db.all<{ name: string }>(`select name from pragma_table_info('${table}')`)
    const values = columns.map(({ name }) => overrides[name] ?? name)
    db.run(
      `with recursive copies (n) as (select 2 union all select n + 1 from copies where n < ${pocketCount})
       insert into ${table} (${columns.map(({ name }) => name).join()})
       select ${values.join()} from ${table}, copies where ${condition}`,
      scan_id!,
    )
  }
  copy('scans', { id: 'id || n', number: 'n' }, 'id = ?')
  // The part numbers of two bricks in each pocket are not in the catalogue.
  const part_num = "iif(position < 2, 'unknown' || n || position, part_num)"
  copy('scan_parts', { scan_id: 'scan_id || n', part_num }, 'scan_id = ?')
})
afterAll(() => server.close())

/** Returns how often the server could do other work between the queries that contain `sqlPart`. */
async function countPauses(sqlPart: string, request: () => Promise<unknown>): Promise<number> {
  const { db } = server.services
  const readAll = db.all.bind(db)
  let tick = 0
  const ticksWithReads = new Set<number>()
  const timer = setInterval(() => tick++, 0)
  const readSpy = vi.spyOn(db, 'all').mockImplementation((sql, ...values) => {
    if (sql.includes(sqlPart)) ticksWithReads.add(tick)
    return readAll(sql, ...values)
  })
  await request()
  clearInterval(timer)
  readSpy.mockRestore()
  return ticksWithReads.size - 1
}

test.each([
  ['the summary of all parts', PomPartsSummary, { width }],
  ['the parts for an idea', GetUserPartsForIdea, { buildable_id: idea.id, data_source: 'POM', width }],
] as const)(
  'other requests are handled while %s reads 100,000 bricks',
  async (_name, { text }, variables) => {
    const pauses = await countPauses('scan_parts', async () =>
      expect(await collector.sendQuery(text, variables)).not.toHaveProperty('errors'),
    )
    expect(pauses).toBeGreaterThan(3)
  },
)

test('other requests are handled while thousands of favourites are looked up', async () => {
  const { db } = server.services
  const { id } = db.get<{ id: string }>('select user_id id from scans')!
  db.run(
    `with recursive designs_sent (n) as (select 1 union all select n + 1 from designs_sent where n < 5000)
     insert into designs (id, author_id, title, genre, notes, part_count, picture, submitted_at)
     select 'design' || n, ?, '', 'Vehicles', '', 5, 'ideas/van.webp', '' from designs_sent`,
    id,
  )
  db.run("insert into favourites select ?, id, '' from designs", id)
  const variables = {
    match_threshold: 0,
    page_size: 16,
    cursor: '',
    topic_id: 'saved',
    width,
    recreateAvatar: false,
  }
  let found = 0
  const pauses = await countPauses('from designs', async () => {
    found = (await collector.request(RbrStavlinSnB, variables)).rbr_stavlin_snb!.totalCount!
  })
  expect(found).toBe(5000)
  expect(pauses).toBeGreaterThan(3)
})

test('a pile with the maximum number of bricks can be opened', async () => {
  const { db } = server.services
  const client = await server.signIn()
  const variables = { image: await createPhoto(), width, is_demo: false }
  const scanId = (await client.request(SaveScanDraft, variables)).save_scan_draft!.scan!.scan_id!
  const columns = db.all<{ name: string }>("select name from pragma_table_info('scan_parts')")
  const copied = columns.map(({ name }) => (name === 'id' ? 'id || n' : name)).join()
  db.run(
    `with recursive copies (n) as (select 2 union all select n + 1 from copies where n < 20)
     insert into scan_parts select ${copied} from scan_parts, copies where scan_id = ?`,
    scanId,
  )
  expect((await client.request(PomBBoxByScan, { scanId, width })).scan_bboxes).toHaveLength(5000)
})

test('the summary counts the bricks of all pockets', async () => {
  const { user_parts_summary } = await collector.request(PomPartsSummary, { width })
  const { categorized_results: categories, unknown_parts } = user_parts_summary!
  const [onlyPart] = categories.flatMap((category) => category!.parts!)
  const unknownCount = 2 * (pocketCount - 1)
  expect(onlyPart).toMatchObject({ part_num: part, user_quantity: 250 * pocketCount - unknownCount })
  expect(unknown_parts).toHaveLength(unknownCount)
})

test.each([
  ['photos full of bricks are read one by one, small ones together', false, [['0'], ['1'], ['2', '3', '4']]],
  ['nothing is read for a client that has disconnected', true, []],
])('%s', async (_name, isGone, expected) => {
  const scans = [4000, 4000, 30, 30, 0].map((all_parts, number) => ({ id: `${number}`, number, all_parts }))
  const context = { address: '', account: '', isDisconnected: () => isGone } as Context
  const batches: unknown[] = []
  for await (const ids of scanIdBatches(context, scans as ScanRow[])) batches.push(JSON.parse(ids))
  expect(batches).toEqual(expected)
})

test('bricks that another user adds during a request are not mistaken for deleted ones', async () => {
  const { db } = server.services
  const saveDraft = async (client: TestClient) => {
    const variables = { image: await createPhoto(), width, is_demo: false }
    return (await client.request(SaveScanDraft, variables)).save_scan_draft!.scan!.scan_id!
  }
  const foreignScan = await saveDraft(await server.signIn())
  const ownScan = await saveDraft(collector)
  // The server reads this pocket first, because it has the lowest number. The spy below deletes it before the
  // second batch.
  await collector.request(UseScanDraft, { scan_type: 'POM', scan_number: 0 })
  const columns = db.all<{ name: string }>("select name from pragma_table_info('scan_parts')")
  const copied = columns.map(({ name }) => (name === 'id' ? "'new' || id" : name)).join()

  const readAll = db.all.bind(db)
  let batchCount = 0
  const readSpy = vi.spyOn(db, 'all').mockImplementation((sql, ...values) => {
    if (sql.includes('scan_parts.rowid rowid') && ++batchCount === 2) {
      db.run('delete from scans where id = ?', ownScan)
      db.run(`insert into scan_parts select ${copied} from scan_parts where scan_id = ?`, foreignScan)
    }
    return readAll(sql, ...values)
  })
  const variables = { buildable_id: idea.id, data_source: 'POM', width } as const
  const { user_buildable_parts } = await collector.request(GetUserPartsForIdea, variables)
  readSpy.mockRestore()
  expect(batchCount).toBeGreaterThan(2)
  expect(user_buildable_parts!.parts!.map((brick) => brick!.scan_id)).not.toContain(foreignScan)
})
