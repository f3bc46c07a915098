import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { GetUserPartsForIdea } from '../../../src/features/ideas/idea-page/operations.generated'
import { RbrStavlinSnB } from '../../../src/features/ideas/operations.generated'
import { UserPartsData } from '../../../src/features/parts-source/operations.generated'
import { TakenParts } from '../../../src/features/instructions/operations.generated'
import * as pile from '../../../src/features/pile/operations.generated'
import { PomDeleteScan, PomScansSummary } from '../../../src/features/pockets/operations.generated'
import { SaveScanDraft, UseScanDraft } from '../../../src/features/scanner/operations.generated'
import type { SaveScanDraftMutation } from '../../../src/core/api/types.generated'
import { world } from '../../bricks/world'
import {
  createPhoto,
  fakeRecogniser,
  startTestServer,
  type TestClient,
  type TestServer,
} from '../../testing/test-server'

const width = 327
const idea = [...world().ideas.values()].find(({ secret, partCount }) => !secret && partCount > 10)!
const bricks = idea.parts.flatMap(({ part, quantity }) => Array.from({ length: quantity }, () => part))

let server: TestServer
let client: TestClient
beforeAll(async () => {
  server = await startTestServer({ recogniser: fakeRecogniser(bricks) })
})
afterAll(() => server.close())
beforeEach(async () => {
  client = await server.signIn()
})

async function scan(scan_type: 'CURRENT' | 'POM' = 'POM'): Promise<string> {
  await client.request(SaveScanDraft, { image: await createPhoto(), width, is_demo: false })
  return (await client.request(UseScanDraft, { scan_type })).use_scan_draft!.scan_id!
}
const pockets = async () => (await client.request(PomScansSummary, { width })).user_scans_summary!
const partsOf = async (scanId: string) =>
  (await client.request(pile.PomBBoxByScan, { scanId, width })).scan_bboxes!

test('a draft becomes one scan, even if it is saved several times', async () => {
  const image = await createPhoto()
  const { save_scan_draft } = await client.request(SaveScanDraft, { image, width, is_demo: false })
  const responses = await Promise.all([
    client.request(UseScanDraft, { scan_type: 'POM', scan_number: 7 }),
    client.request(UseScanDraft, { scan_type: 'POM' }),
  ])
  responses.push(await client.request(UseScanDraft, { scan_type: 'CURRENT' }))
  const ids = new Set(responses.map((answer) => answer.use_scan_draft!.scan_id))
  expect(ids).toEqual(new Set([save_scan_draft!.scan!.scan_id]))
  expect(await pockets()).toMatchObject([{ scan_number: 7, total_parts: bricks.length }])
  await scan()
  expect((await pockets()).map((pocket) => pocket!.scan_number)).toEqual([8, 7])
})

test('saving a draft by its id never saves another draft', async () => {
  const draft = async () =>
    (await client.request(SaveScanDraft, { image: await createPhoto(), width, is_demo: false }))
      .save_scan_draft!.scan!.scan_id!
  const saveDraft = async (scan_id: string) =>
    (await client.request(UseScanDraft, { scan_type: 'POM', scan_id })).use_scan_draft!.scan_id
  const saved = await draft()
  expect(await saveDraft(saved)).toBe(saved)
  const replaced = await draft()
  const last = await draft()
  expect(await saveDraft(saved)).toBe(saved)
  await expect(saveDraft(replaced)).rejects.toThrow('NOT_FOUND')
  client = await server.signIn()
  await expect(saveDraft(last)).rejects.toThrow('NOT_FOUND')
})

test('a photo that takes long to recognise does not replace a newer one', async () => {
  const recogniser = fakeRecogniser(bricks)
  let finish!: () => void
  const finished = new Promise<void>((resolve) => (finish = resolve))
  const delays = [finished]
  const recognise = async (content: Buffer) => {
    await delays.shift()
    return recogniser.recognise(content)
  }
  const slowServer = await startTestServer({ recogniser: { ...recogniser, recognise } })
  const user = await slowServer.signIn()
  const send = async () => user.request(SaveScanDraft, { image: await createPhoto(), width, is_demo: false })
  const first = send()
  await expect.poll(() => delays.length).toBe(0)
  const second = await send()
  finish()
  await expect(first).rejects.toThrow('newer photo')
  const saved = await user.request(UseScanDraft, { scan_type: 'CURRENT' })
  expect(saved.use_scan_draft!.scan_id).toBe(second.save_scan_draft!.scan!.scan_id)
  await slowServer.close()
})

test('a review begins with the bricks whose part numbers are least certain', async () => {
  const scores = [0.9, 0.2, 0.6]
  const recogniser = fakeRecogniser(['3001', '3002', '3003'])
  const recognise = async (content: Buffer) =>
    (await recogniser.recognise(content)).map((brick, i) => ({ ...brick, score: scores[i]! }))
  const unsure = await startTestServer({ recogniser: { ...recogniser, recognise } })
  const user = await unsure.signIn()
  const { save_scan_draft } = await user.request(SaveScanDraft, {
    image: await createPhoto(),
    width,
    is_demo: false,
  })
  expect(save_scan_draft!.parts!.map((part) => part!.part_num)).toEqual(['3002', '3003', '3001'])
  await unsure.close()
})

test('when a phone sends many photos at once, hardly any but the last are recognised', async () => {
  const recogniser = fakeRecogniser(bricks)
  let recognitions = 0
  let finish!: () => void
  const finished = new Promise<void>((resolve) => (finish = resolve))
  const recognise = async (content: Buffer) => {
    recognitions++
    await finished
    return recogniser.recognise(content)
  }
  const busyServer = await startTestServer({ recogniser: { ...recogniser, recognise } })
  const user = await busyServer.signIn()
  const image = await createPhoto()
  const send = () => user.request(SaveScanDraft, { image, width, is_demo: false })
  const sent = Promise.allSettled(Array.from({ length: 20 }, send))
  const count = () => busyServer.services.db.get('select max(scans_sent) count from accounts')
  await expect.poll(count, { timeout: 20_000 }).toEqual({ count: 20 })
  finish()
  const responses = await sent
  const rejected = responses.filter(({ status }) => status === 'rejected') as PromiseRejectedResult[]
  expect(rejected).toHaveLength(19)
  for (const { reason } of rejected) expect(String(reason)).toContain('newer photo')
  expect(recognitions).toBeLessThan(4)
  await busyServer.close()
})

test('a new quick-play scan replaces the previous one and its photo', async () => {
  const first = await scan('CURRENT')
  const file = server.services.db.get<{ photo: string }>('select photo from scans where id = ?', first)!.photo
  expect(existsSync(join(server.dataFolder, 'pictures', file))).toBe(true)
  const second = await scan('CURRENT')
  expect((await partsOf(''))[0]).toMatchObject({ scan_id: second })
  expect(existsSync(join(server.dataFolder, 'pictures', file))).toBe(false)
  await expect(partsOf(first)).rejects.toThrow('NOT_FOUND')
})

test('totals, matches and lists follow every change of the parts', async () => {
  const scanId = await scan()
  const [first, second, third] = (await partsOf(scanId)).map((part) => part!.part_id!) as [
    string,
    string,
    string,
  ]
  const matching = async () => {
    const response = await client.request(GetUserPartsForIdea, {
      buildable_id: idea.id,
      data_source: 'POM',
      width,
    })
    return response.user_buildable_parts!.user_part_count
  }
  expect(await matching()).toBe(bricks.length)

  const parts = [
    { part_id: first, is_available: false },
    { part_id: second, part_num: 'Unknown', suggest: [{ part_num: '3003', score: 0 }] },
  ]
  const changed = await client.request(pile.PomUpdateParts, { scanId, width, parts })
  expect(changed.update_pom_part!.parts).toMatchObject([
    { part_id: first, is_available: false, part_num: bricks[0] },
    { part_id: second, part: null, suggested_classes: ['3003'] },
  ])
  expect((await client.request(TakenParts, { ids: [first, second, 'nobody'] })).taken_parts).toEqual([first])
  await client.request(pile.PomDeletePart, { scanId, partId: third })
  expect(await matching()).toBe(bricks.length - 3)
  expect(await pockets()).toMatchObject([
    { total_parts: bricks.length - 2, total_parts_all: bricks.length - 1 },
  ])

  const bbox = { left: -0.2, top: 0.5, right: 0.3, bottom: 0.7 }
  const added = await client.request(pile.PomAddPart, { scan_id: scanId, bbox, bbox_id: first, width })
  expect(added.add_scan_part!.part).toMatchObject({ part_id: first, is_available: true, bbox: { left: 0 } })
  const { user_parts_data } = await client.request(UserPartsData, { width })
  expect(user_parts_data!.multiscan).toMatchObject({
    total_scan_count: 1,
    total_brick_count: bricks.length - 1,
  })

  // One invalid change cancels the whole request. A brick that another phone has deleted is only skipped.
  const change = { part_id: second, part_num: '3001' }
  const partlyInvalid = [change, { part_id: first, color_name: 'x'.repeat(50) }]
  await expect(client.request(pile.PomUpdateParts, { scanId, width, parts: partlyInvalid })).rejects.toThrow(
    'too long',
  )
  expect((await partsOf(scanId)).find((part) => part!.part_id === second)!.part_num).toBe('Unknown')
  const response = await client.request(pile.PomUpdateParts, {
    scanId,
    width,
    parts: [{ part_id: third }, change],
  })
  expect(response.update_pom_part!.parts).toMatchObject([change])
})

test('a brick with the number of a merged part gets the number of the remaining part', async () => {
  const scanId = await scan()
  const { part_id } = (await partsOf(scanId))[0]!
  const [merged, remaining] = [...world().mergedParts][0]!
  const suggest = [merged, remaining, '3001'].map((part_num) => ({ part_num, score: 0.3 }))
  const parts = [{ part_id: part_id!, part_num: merged, suggest }]
  await client.request(pile.PomUpdateParts, { scanId, width, parts })
  const { class_bboxes } = await client.request(pile.PomBBoxByClass, { partNum: merged, width })
  expect(class_bboxes).toMatchObject([
    { part_id, part_num: remaining, suggested_classes: [remaining, '3001'], part: { part_num: remaining } },
  ])
})

test('there is a limit for the bricks that users can draw into a scan', async () => {
  const scan_id = await scan()
  server.services.db.run('update scans set all_parts = 5000 where id = ?', scan_id)
  const bbox = { left: 0, top: 0, right: 1, bottom: 1 }
  await expect(client.request(pile.PomAddPart, { scan_id, bbox, width })).rejects.toThrow('too many parts')
})

test('the feed lists the ideas that can be built from the chosen parts', async () => {
  await client.request(SaveScanDraft, { image: await createPhoto(), width, is_demo: false })
  const feed = async (data_source: 'DRAFT' | 'CURRENT' | 'POM' | 'COLLECTION', match_threshold = 1) => {
    const page = { page_size: 10_000, cursor: '', width, recreateAvatar: false }
    return (await client.request(RbrStavlinSnB, { ...page, data_source, match_threshold })).rbr_stavlin_snb!
  }
  const found = await feed('DRAFT')
  expect(found.edges.map((edge) => edge!.node.id)).toContain(idea.id)
  for (const edge of found.edges) expect(edge!.node.user_parts!.user_part_count).toBe(edge!.node.part_count)
  expect((await feed('CURRENT')).totalCount).toBe(0)
  await client.request(UseScanDraft, { scan_type: 'CURRENT' })
  expect((await feed('CURRENT')).totalCount).toBe(found.totalCount)
  expect((await feed('CURRENT', 0)).totalCount).toBe(
    [...world().ideas.values()].filter((one) => !one.secret).length,
  )
})

test('a large idea that lacks a part comes before small ones that lack none', async () => {
  const scanId = await scan('CURRENT')
  const { part_id } = (await partsOf(scanId))[0]!
  await client.request(pile.PomUpdateParts, {
    scanId,
    width,
    parts: [{ part_id: part_id!, is_available: false }],
  })
  const page = { page_size: 9, cursor: '', width, recreateAvatar: false }
  const feed = await client.request(RbrStavlinSnB, { ...page, data_source: 'CURRENT', match_threshold: 0.8 })
  const [first, ...others] = feed.rbr_stavlin_snb!.edges.map((edge) => edge!.node)
  expect(first).toMatchObject({ id: idea.id, user_parts: { user_part_count: idea.partCount - 1 } })
  expect(others.some((node) => node.user_parts!.user_part_count === node.part_count)).toBe(true)
})

test('users have no access to the scans of others', async () => {
  const scanId = await scan()
  const partId = (await partsOf(scanId))[0]!.part_id!
  const stranger = await server.signIn()
  const bbox = { left: 0.1, top: 0.1, right: 0.2, bottom: 0.2 }
  const attempts = [
    stranger.request(pile.PomBBoxByScan, { scanId, width }),
    stranger.request(pile.PomUpdateScan, { scanId, scanName: 'Mine' }),
    stranger.request(pile.PomUpdateParts, { scanId, width, parts: [{ part_id: partId, part_num: '3001' }] }),
    stranger.request(pile.PomAddPart, { scan_id: scanId, bbox, width }),
    stranger.request(pile.PomDeletePart, { scanId, partId }),
    stranger.request(PomDeleteScan, { scanId }),
  ]
  for (const attempt of attempts) await expect(attempt).rejects.toThrow('NOT_FOUND')
  expect((await stranger.request(pile.PomBBoxByClass, { partNum: bricks[0]!, width })).class_bboxes).toEqual(
    [],
  )
  expect(await pockets()).toHaveLength(1)
})

test('a photo can be sent as a file, separately from the operation', async () => {
  const send = async (parts: Record<string, string | Blob>) => {
    const body = new FormData()
    for (const [name, part] of Object.entries(parts)) body.append(name, part)
    const headers = { authorization: `Bearer ${client.token}` }
    return fetch(`${server.url}/graphql`, { method: 'POST', body, headers })
  }
  const variables = { image: 'file:photo', width, is_demo: false }
  const operation = JSON.stringify({ query: SaveScanDraft.text, variables })
  const file = new Blob([Buffer.from(await createPhoto(), 'base64')])
  const { data } = (await (await send({ operation, photo: file })).json()) as { data: SaveScanDraftMutation }
  expect(data.save_scan_draft!.parts).toHaveLength(bricks.length)
  expect((await send({ operation })).status).toBe(400)
  await expect(client.request(SaveScanDraft, variables)).rejects.toThrow('BAD_USER_INPUT')
})

test('an unreadable photo is an error and leaves no draft behind', async () => {
  const valid = Buffer.from(await createPhoto(), 'base64')
  const huge = Buffer.from(valid)
  // In a JPEG, height and width follow five bytes after this marker. Sets both to 65,535 pixels.
  huge.writeUInt32BE(0xffffffff, huge.indexOf(Buffer.from([0xff, 0xc0])) + 5)
  const photos = {
    nothing: '',
    'no Base64': '§§§',
    'no picture': Buffer.from('#!/bin/sh').toString('base64'),
    'a drawing': Buffer.from('<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>').toString(
      'base64',
    ),
    'half a picture': valid.subarray(0, valid.length / 2).toString('base64'),
    'far too many pixels': huge.toString('base64'),
  }
  for (const [name, image] of Object.entries(photos))
    await expect(client.request(SaveScanDraft, { image, width, is_demo: false }), name).rejects.toThrow(
      'BAD_USER_INPUT',
    )
  await expect(client.request(UseScanDraft, { scan_type: 'POM' })).rejects.toThrow('BAD_USER_INPUT')
  await expect(client.request(UseScanDraft, { scan_type: 'COLLECTION' })).rejects.toThrow('BAD_USER_INPUT')
})

test('there is always a number for the next pocket, even after the highest one', async () => {
  const firstPocket = await scan()
  const renumber = (scan_number: number) =>
    client.request(pile.PomUpdateScan, { scanId: firstPocket, scanNumber: scan_number })
  await renumber(999_999_999)
  await expect(renumber(1_000_000_000)).rejects.toThrow('nine digits')
  await scan()
  // Earlier versions of the server accepted any number, so saved pockets may exceed the current limit.
  server.services.db.run('update scans set number = ? where id = ?', 2 ** 31 - 1, firstPocket)
  await scan()
  expect((await pockets()).map((pocket) => pocket!.scan_number)).toEqual([2 ** 31 - 1, 2, 1])
})
