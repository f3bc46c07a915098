import { readFileSync, readdirSync } from 'node:fs'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Operation } from '../src/core/api/operation'
import * as catalogue from '../src/features/catalogue/operations.generated'
import * as collection from '../src/features/collection/operations.generated'
import * as ideas from '../src/features/ideas/operations.generated'
import * as instructions from '../src/features/instructions/operations.generated'
import * as partsSource from '../src/features/parts-source/operations.generated'
import * as pile from '../src/features/pile/operations.generated'
import * as pockets from '../src/features/pockets/operations.generated'
import * as scanner from '../src/features/scanner/operations.generated'
import { world } from './bricks/world'
import { photo, seeing, startTestServer, type Client, type TestServer } from './testing/test-server'

const width = 327
const recreateAvatar = false
const set = [...world().ideas.values()].find((idea) => idea.type === 'pom_set' && !idea.secret)!
const pieces = set.parts.flatMap(({ part, quantity }) => Array.from({ length: quantity }, () => part))

/** Fields that say something by being null or empty. */
const mayBeEmpty = new Set(['validation', 'export_id', 'scan_name', 'user_parts'])

let server: TestServer
let client: Client
const asked = new Set<string>()

beforeAll(async () => {
  server = await startTestServer({ recogniser: seeing(pieces) })
  client = await server.signIn()
})
afterAll(() => server.close())

async function ask<Answer, Variables>(
  operation: Operation<Answer, Variables>,
  variables: Variables,
  alsoEmpty: readonly string[] = [],
): Promise<Answer> {
  const answer = await client.ask(operation, variables)
  asked.add(operation.name)
  expect(findGaps(answer, new Set([...mayBeEmpty, ...alsoEmpty])), operation.name).toEqual([])
  return answer
}

/** Paths of the fields that hold nothing. */
function findGaps(value: unknown, allowed: ReadonlySet<string>, path = ''): string[] {
  if (value === null || value === '' || (Array.isArray(value) && !value.length)) return [path]
  if (typeof value !== 'object') return []
  const gaps = Object.entries(value).flatMap(([name, field]) =>
    allowed.has(name) ? [] : findGaps(field, allowed, Array.isArray(value) ? `${path}[]` : `${path}.${name}`),
  )
  return [...new Set(gaps)]
}

test('a pile becomes a pocket and is edited', async () => {
  const image = await photo()
  await ask(scanner.SaveScanDraft, { image, width, is_demo: false })
  const used = await ask(scanner.UseScanDraft, { scan_type: 'POM', scan_name: 'Blue box' })
  const scanId = used.use_scan_draft!.scan_id!
  await ask(pile.PomUpdateScan, { scanId, scanName: 'Red box', verifiedPartCount: 3 })
  await ask(pockets.PomScansSummary, { width })
  const { scan_bboxes } = await ask(pile.PomBBoxByScan, { scanId, width })
  const [partId, strangeId] = scan_bboxes!.map((piece) => piece!.part_id!) as [string, string]
  const partNum = scan_bboxes![0]!.part_num!
  await ask(pile.PomBBoxByClass, { partNum, width })
  await ask(pile.PomUpdateParts, { scanId, width, parts: [{ part_id: partId, is_print: true }] })
  const change = { part_id: strangeId, part_num: 'Unknown' }
  await ask(pile.PomUpdateParts, { scanId, width, parts: [change] }, ['part'])
  const box = { left: 0.1, top: 0.1, right: 0.3, bottom: 0.3 }
  await ask(pile.PomAddPart, { scan_id: scanId, bbox: box, width })
  await ask(pile.PomDeletePart, { scanId, partId })

  await ask(catalogue.PomPartsSummary, { width }, ['part'])
  await ask(catalogue.PomSearchParts, { searchQuery: 'brick', first: 3000, width })
  await ask(catalogue.GetPomPartCatalog, { searchQuery: '' })
})

test('ideas are found, kept and built', async () => {
  await ask(scanner.SaveScanDraft, { image: await photo(), width, is_demo: true })
  await ask(scanner.UseScanDraft, { scan_type: 'CURRENT' })
  const feed = { page_size: 16, cursor: '', match_threshold: 0.8, width, recreateAvatar }
  await ask(ideas.TogglePomFavorite, { id: set.id })
  await ask(instructions.UpdatePomInstructionProgress, { id: set.id, pageNumber: 1 })
  await ask(ideas.RbrStavlinSnB, { ...feed, data_source: 'CURRENT' })
  await ask(ideas.GetRbrStavlinFeedFilters, { matchThreshold: 0, width })
  await ask(ideas.GetPocketIdea, { itemId: set.id, width }, ['additional_images', 'child_buildables'])
  await ask(instructions.GetPocketInstructionPage, { itemId: set.id, first: 999, width })
  await ask(ideas.GetUserPartsForIdea, { buildable_id: set.id, data_source: 'CURRENT', width })
  const search = { query: set.title, cursor: '', pageSize: 21, width, setsOnly: true }
  await ask(ideas.GetIdeasSearchCursorPockets, search)
})

test('sets are collected', async () => {
  await ask(ideas.UpdatePoMUserSetCount, { set_num: set.set!.number, set_count: 2 })
  await ask(partsSource.UserPartsData, { width })
  await ask(collection.GetUserInventory, { cursor: '', limit: 127, width })
  await ask(collection.GetCollectionFeed, { cursor: '', limit: 32, width })
  await ask(collection.GetCatalogThemesFast, { width })
  await ask(collection.GetCatalogTheme, { themeName: set.set!.theme, cursor: '', pageSize: 32, width })
})

test('no operation of the app was left out', () => {
  const files = readdirSync('src', { recursive: true, encoding: 'utf8' })
  const documents = files
    .filter((file) => file.endsWith('.graphql'))
    .flatMap((file) =>
      [...readFileSync(`src/${file}`, 'utf8').matchAll(/^(?:query|mutation) (\w+)/gm)].map(
        (found) => found[1]!,
      ),
    )
  expect(documents.length).toBeGreaterThanOrEqual(68)
  expect(documents.filter((name) => !asked.has(name))).toEqual([])
})
