import { expect, test, vi } from 'vitest'
import { AppEventBus } from '../../core/events'
import { shapeOf } from '../../core/models/part-shape'
import type { Brick } from '../../core/models/brick'
import { failOffline, testServices } from '../../core/testing'
import { GetJsonConfig } from '../../core/api/operations.generated'
import { PartCatalogBloc } from './catalogue-bloc'
import { getText, switchLanguage } from '../../l10n'
import { bestGuesses } from './guesses'
import { GetPomPartCatalog } from './operations.generated'
import { categoryLabelWithSize } from './part-groups'
import { PartBrowserBloc } from './results/part-browser-bloc'

const createBrick = (partNum: string, ...suggest: string[]) => ({ partNum, suggest }) as unknown as Brick

test.each<[string, Brick[], string[]]>([
  ['one brick: the recognised shape first', [createBrick('1', '2', '3')], ['1', '2', '3']],
  [
    'several bricks: their guesses in turns, without duplicates',
    [createBrick('1', '2', '4'), createBrick('2', '3')],
    ['1', '2', '3', '4'],
  ],
  [
    'several bricks: at most twelve',
    [createBrick('0', ...Array.from({ length: 20 }, (_, index) => `${index + 1}`)), createBrick('0')],
    Array.from({ length: 12 }, (_, index) => `${index}`),
  ],
  ['no bricks: none', [], []],
])('guesses for %s', (_, bricks, expected) => {
  expect(bestGuesses(bricks)).toEqual(expected)
})

test('a part is labelled with its group and category, or only once if both have the same name', async () => {
  const labelOf = (partGroup: string, partCategory: string) =>
    categoryLabelWithSize({ partGroup, partCategory, partSize: '2×1' }, getText())
  expect(labelOf('Bricks', 'Bricks')).toBe('Brick 2×1')
  expect(labelOf('Bricks', 'Slopes')).toBe('Bricks, Slopes 2×1')
  await switchLanguage('fr')
  expect(labelOf('Minifigs', 'Figures')).toBe('Figurines 2×1')
  await switchLanguage('de')
  expect(labelOf('Plates', 'Round Plates')).toBe('Platten, runde Platten 2×1')
  await switchLanguage('en')
})

function createCatalogue(stored?: Record<string, string>) {
  const services = testServices(stored)
  services.mockOperation(GetJsonConfig, failOffline)
  services.mockOperation(GetPomPartCatalog, () => ({
    pom_part_catalog: {
      categorized_results: [
        { name: 'Bricks', group: 'Bricks', parts: ['1', '2', '3', '4'].map((part_num) => ({ part_num })) },
        // Empty categories are left out.
        { name: 'Tiles', group: 'Plates', parts: [] },
      ],
    },
  }))
  return { services, catalogue: new PartCatalogBloc(services) }
}

test('the catalogue loads once, works without previews, and remembers the last three parts that still exist', async () => {
  const { services, catalogue } = createCatalogue({ recentParts: '["4","gone"]' })
  catalogue.loadIfStale()
  catalogue.loadIfStale()
  await vi.waitFor(() => expect(catalogue.state.status).toBe('success'))
  catalogue.loadIfStale()
  expect(services.requestsOf(GetPomPartCatalog)).toHaveLength(1)
  const { categories } = catalogue.state
  expect(categories.map(({ name }) => name)).toEqual(['Bricks'])
  expect(catalogue.state.recent).toEqual(['4'])

  const [one, two, three] = categories[0]!.parts
  for (const part of [one!, two!, one!, three!]) catalogue.partPicked(part)
  expect(services.storedPreferences.get('recentParts')).toBe('["3","2","1"]')
  expect(shapeOf(one!).partNum).toBe('1')
})

test('the next user of the phone does not see how many bricks the previous one had', async () => {
  const { services, catalogue } = createCatalogue()
  const respondWith = (user_quantity: number) => ({
    pom_part_catalog: {
      categorized_results: [{ name: 'Bricks', parts: [{ part_num: '1', user_quantity }] }],
    },
  })
  const shownQuantities = () =>
    catalogue.state.categories.flatMap(({ parts }) => parts.map(({ userQuantity }) => userQuantity))
  services.mockOperation(GetPomPartCatalog, () => respondWith(12))
  catalogue.loadIfStale()
  await vi.waitFor(() => expect(shownQuantities()).toEqual([12]))
  services.mockOperation(GetPomPartCatalog, failOffline)
  services.events.send('UserChanged', {})
  expect(shownQuantities()).toEqual([])
  await vi.waitFor(() => expect(catalogue.state.status).toBe('error'))
  services.mockOperation(GetPomPartCatalog, () => respondWith(3))
  catalogue.loadIfStale()
  await vi.waitFor(() => expect(shownQuantities()).toEqual([3]))
})

test('ignores saved recent parts that are invalid', () => {
  expect(createCatalogue({ recentParts: '{"no":"list"}' }).catalogue.state.recent).toEqual([])
})

test('shows only the newest search, and keeps the last results when one fails', async () => {
  const pendingSearches = new Map<string, (parts: { partNumber: string }[]) => void>()
  const events = new AppEventBus()
  let isOffline = false
  const browser = new PartBrowserBloc(
    (query) =>
      isOffline ? failOffline() : new Promise((resolve) => pendingSearches.set(query, resolve as never)),
    { group: 'All' },
    events,
  )
  const search = (query: string) => {
    browser.textChanged(query)
    return browser.searchRequested()
  }
  const searches = [search('2x'), search('2x4')]
  pendingSearches.get('2x4')!([{ partNumber: '3001' }])
  pendingSearches.get('2x')!([{ partNumber: '3003' }])
  await Promise.all(searches)
  expect(browser.state).toMatchObject({ searchStatus: 'success', results: [{ partNumber: '3001' }] })
  isOffline = true
  await search('plate')
  expect(browser.state).toMatchObject({ searchStatus: 'error', results: [{ partNumber: '3001' }] })
  isOffline = false
  events.send('ConnectionRestored', {})
  pendingSearches.get('plate')!([])
  await vi.waitFor(() => expect(browser.state).toMatchObject({ searchStatus: 'success', results: [] }))
  await search(' ')
  expect(browser.state).toMatchObject({ searchStatus: 'initial', results: null })
})

test('opening a group cancels a search that was about to start', async () => {
  const searchParts = vi.fn(async () => [])
  const browser = new PartBrowserBloc(searchParts, { group: 'All' }, new AppEventBus())
  browser.textChanged('2x4')
  browser.groupSelected('Bricks')
  await browser.searchRequested()
  expect(searchParts).not.toHaveBeenCalled()
  expect(browser.state).toMatchObject({ group: 'Bricks', results: null })
})
