import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { PomPartsSummary } from '../../../src/features/catalogue/operations.generated'
import { UserPartsData } from '../../../src/features/parts-source/operations.generated'
import {
  PomBBoxByClass,
  PomBBoxByScan,
  PomUpdateParts,
  PomUpdateScan,
} from '../../../src/features/pile/operations.generated'
import {
  AcceptImport,
  CancelScansExport,
  DeclareScansExport,
  GetPreviewID,
  PomScansSummary,
  PreviewImportScans,
} from '../../../src/features/pockets/operations.generated'
import { exportPartList } from '../../../src/features/pockets/export/part-list'
import { SaveScanDraft, UseScanDraft } from '../../../src/features/scanner/operations.generated'
import {
  createPhoto,
  fakeRecogniser,
  startTestServer,
  type TestClient,
  type TestServer,
} from '../../testing/test-server'

const width = 327

let server: TestServer
let image: string
let sender: TestClient
let receiver: TestClient
let scans: string[]
beforeAll(async () => {
  server = await startTestServer({ recogniser: fakeRecogniser(['3001', '3001', '3002']) })
  image = await createPhoto()
})
beforeEach(async () => {
  ;[sender, receiver] = [await server.signIn(), await server.signIn()]
  scans = [await addPocket(), await addPocket()]
})
afterAll(() => server.close())

async function addPocket(client = sender): Promise<string> {
  await client.request(SaveScanDraft, { image, is_demo: false, width })
  return (await client.request(UseScanDraft, { scan_type: 'POM' })).use_scan_draft!.scan_id!
}

async function offer(scan_ids = scans): Promise<{ export_id: string; preview_id: string }> {
  return (await sender.request(DeclareScansExport, { scan_ids })).declare_scans_export!
}

async function pocketsOf(client: TestClient) {
  const { user_scans_summary } = await client.request(PomScansSummary, { width })
  return user_scans_summary!.map((scan) => ({ id: scan!.scan_id, export: scan!.export_id }))
}

test('offered scans move to the user who accepts them, only once', async () => {
  const { export_id } = await offer()
  expect((await pocketsOf(sender)).map((scan) => scan.export)).toEqual([export_id, export_id])
  const preview = await receiver.request(PreviewImportScans, { export_id, width })
  expect(preview.scans_export_preview!.map((scan) => scan!.total_parts)).toEqual([3, 3])
  await expect(sender.request(AcceptImport, { export_id })).rejects.toThrow('already belong')

  // The app repeats the request if the response was lost.
  for (let time = 0; time < 2; time++)
    expect((await receiver.request(AcceptImport, { export_id })).accept_scans_import!.success).toBe(true)
  expect(await pocketsOf(sender)).toEqual([])
  expect((await pocketsOf(receiver)).map((scan) => [scan.id, scan.export])).toEqual(
    expect.arrayContaining(scans.map((id) => [id, null])),
  )
  const third = await server.signIn()
  await expect(third.request(AcceptImport, { export_id })).rejects.toThrow('by another user')
  await expect(third.request(PreviewImportScans, { export_id, width })).rejects.toThrow('NOT_FOUND')
})

test('moving a pocket back and forth does not fill the database', async () => {
  const countTransfers = () =>
    server.services.db.get<{ count: number }>('select count(*) count from transfers')!.count
  const before = countTransfers()
  const { export_id: early } = await offer([scans[0]!])
  for (let time = 0; time < 50; time++) {
    const { export_id } = await offer([scans[1]!])
    await receiver.request(AcceptImport, { export_id })
    ;[sender, receiver] = [receiver, sender]
  }
  expect(countTransfers() - before).toBeLessThan(50)
  // Only accepted transfers were deleted. The first offer can still be accepted, and repeating the request is
  // no error.
  for (let time = 0; time < 2; time++) await receiver.request(AcceptImport, { export_id: early })
})

test('the bricks of an offered pocket do not count, but the pocket is still listed', async () => {
  const countBricks = async () => {
    const { user_parts_data } = await sender.request(UserPartsData, { width })
    const { user_parts_summary } = await sender.request(PomPartsSummary, { width })
    const { class_bboxes } = await sender.request(PomBBoxByClass, { partNum: '3001', width })
    const parts = user_parts_summary!.categorized_results!.flatMap((category) => category!.parts!)
    const { total_brick_count, total_scan_count } = user_parts_data!.multiscan!
    const sum = parts.reduce((total, part) => total + part!.user_quantity!, 0)
    return [total_scan_count, total_brick_count, sum, class_bboxes!.length]
  }
  expect(await countBricks()).toEqual([2, 6, 6, 4])
  const { export_id } = await offer([scans[0]!])
  expect(await countBricks()).toEqual([2, 3, 3, 2])
  await sender.request(CancelScansExport, { export_id })
  expect(await countBricks()).toEqual([2, 6, 6, 4])
})

test('only the owner can offer scans, withdraw the offer, and get the link that shows them', async () => {
  await expect(receiver.request(DeclareScansExport, { scan_ids: scans })).rejects.toThrow('NOT_FOUND')
  const partlyOwn = [await addPocket(receiver), scans[0]!]
  await expect(receiver.request(DeclareScansExport, { scan_ids: partlyOwn })).rejects.toThrow('NOT_FOUND')
  await expect(sender.request(DeclareScansExport, { scan_ids: [] })).rejects.toThrow('BAD_USER_INPUT')
  const { export_id, preview_id } = await offer([scans[0]!])
  await expect(offer()).rejects.toThrow('already')
  expect((await sender.request(GetPreviewID, { export_id })).preview_id).toBe(preview_id)
  expect((await receiver.request(GetPreviewID, { export_id })).preview_id).toBeNull()

  const cancel = async (client: TestClient) =>
    (await client.request(CancelScansExport, { export_id })).cancel_scans_export!.export_scan_count
  expect(await cancel(receiver)).toBe(0)
  expect(await cancel(sender)).toBe(1)
  expect(await cancel(sender)).toBe(0)
  await expect(receiver.request(AcceptImport, { export_id })).rejects.toThrow('NOT_FOUND')
  expect((await pocketsOf(sender)).map((scan) => scan.export)).toEqual([null, null])
})

test('the link shows the scans, but does not allow to accept them', async () => {
  await sender.request(PomUpdateScan, { scanId: scans[0]!, scanName: '<script>alert(1)</script>' })
  const { export_id, preview_id } = await offer()
  const page = await (await fetch(`${server.url}/offer/${preview_id}`)).text()
  expect(page).toContain('&lt;script&gt;alert(1)&lt;/script&gt;')
  expect(page).not.toContain(export_id)
  await sender.request(CancelScansExport, { export_id })
  expect((await fetch(`${server.url}/offer/${preview_id}`)).status).toBe(404)
})

test('part lists leave out removed parts, add up equal ones and contain no formulas', async () => {
  const scanId = scans[0]!
  await sender.request(PomUpdateScan, { scanId, scanName: '=HYPERLINK("x"), red', scanNumber: 7 })
  const { scan_bboxes } = await sender.request(PomBBoxByScan, { scanId, width })
  const small = scan_bboxes!.find((brick) => brick!.part_num === '3002')!
  await sender.request(PomUpdateParts, {
    scanId,
    width,
    parts: [{ part_id: small.part_id!, is_available: false }],
  })
  const read = async (layout: string, ids: string[], client = sender) => {
    const query = ids.map((id) => `scan_id=${id}`).join('&')
    return fetch(`${server.url}/pom-partlist-export/${layout}?${query}`, {
      headers: { authorization: `Bearer ${client.token}`, accept: 'text/csv' },
    })
  }
  const all = await read('vurorevizi', [scanId])
  expect(all.headers.get('content-type')).toContain('text/csv')
  const [header, row, ...rest] = (await all.text()).split('\r\n')
  expect(header).toContain('Scan number,Scan name')
  expect(row).toMatch(/^7,"'=HYPERLINK\(""x""\), red",\d{4}-\d\d-\d\d,3001,.*,Red,2$/)
  expect(rest).toEqual([''])
  // Spreadsheets in many countries begin a new cell at each semicolon.
  await sender.request(PomUpdateScan, { scanId, scanName: 'red;"=1+1;\n@SUM(1)' })
  expect(await (await read('vurorevizi', [scanId])).text()).toContain(`7,"red;""'=1+1;\n'@SUM(1)",`)
  expect(await (await read('rebrickable', scans)).text()).toBe(
    'Part,Color,Quantity\r\n3001,4,4\r\n3002,4,1\r\n',
  )

  const [one] = scan_bboxes!.filter((brick) => brick!.part_num === '3001')
  const parts = [
    { part_id: one!.part_id!, color_name: 'Blues', part_num: '98138-eye' },
    { part_id: small.part_id!, is_available: true, part_num: 'Unknown' },
  ]
  await sender.request(PomUpdateParts, { scanId, width, parts })
  expect(
    await (await read('rebrickable', [scanId])).text(),
    'one is a blue eye, another unknown by now',
  ).toBe('Part,Color,Quantity\r\n3001,4,1\r\n98138,1,1\r\n')

  const codes = [
    await read('vurorevizi', [scanId], receiver),
    await read('other', [scanId]),
    await read('vurorevizi', []),
    await fetch(`${server.url}/pom-partlist-export/vurorevizi?scan_id=${scanId}`),
  ]
  expect(codes.map(({ status }) => status)).toEqual([404, 404, 400, 401])
})

test('part lists may contain more pockets than fit into an address', async () => {
  const headers = { authorization: `Bearer ${sender.token}` }
  const rest = {
    request: (path: string, options?: RequestInit) => fetch(server.url + path, { ...options, headers }),
  }
  const file = await exportPartList(rest, 'rebrickable', Array<string>(5000).fill(scans[0]!))
  expect(await file.text()).toContain('Part,Color,Quantity\r\n3001')
})
