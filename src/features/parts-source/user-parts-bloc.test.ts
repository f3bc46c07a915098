import { expect, it, vi } from 'vitest'
import { ApiError } from '../../core/api/api'
import { AppEventBus } from '../../core/events'
import { toPileInfo } from '../../core/models/user-parts-info'
import { memoryStorage, Preferences } from '../../core/storage/preferences'
import { workshopSourceName } from './source-name'
import { UserPartsDataBloc } from './user-parts-bloc'

/** How many bricks there are in the scan, in sets and in pockets. */
type Bricks = readonly [number, number, number]

const answer = ([scan, sets, pockets]: Bricks, is_demo = false) => ({
  user_parts_data: {
    current_scan: { brick_count: scan, is_demo },
    user_sets: { total_brick_count: sets },
    multiscan: { total_brick_count: pockets, total_scan_count: Math.min(pockets, 1) },
  },
})

function openParts(bricks: Bricks, stored: Record<string, string> = {}) {
  const api = { request: vi.fn(async () => answer(bricks)) }
  const events = new AppEventBus()
  const kept = new Map(Object.entries(stored))
  const preferences = new Preferences(memoryStorage(kept))
  const analytics = { logAnalyticsEvent: () => {} }
  const parts = new UserPartsDataBloc({
    api: api as never,
    events,
    preferences,
    analytics: analytics as never,
  })
  const away = () => api.request.mockRejectedValueOnce(new ApiError('Away', 'offline'))
  return { api, events, parts, kept, away }
}

const choice = (name: string) => ({ last_ideas_data_source: name })

it.each([
  ['the first that has parts', [0, 5, 5], {}, undefined, 'collection'],
  ['none when there are no parts', [0, 0, 0], {}, undefined, null],
  ['what was chosen last', [5, 5, 5], choice('"multiscan"'), undefined, 'multiscan'],
  ['another when the chosen one has no parts', [5, 0, 0], choice('"collection"'), undefined, 'single'],
  ['another when the choice has unknown words', [5, 5, 0], choice('"Collection"'), undefined, 'single'],
  ['another when the choice cannot be read', [5, 5, 0], choice('collection'), undefined, 'single'],
  ['what a scan asks for, even if it is empty', [0, 5, 0], choice('"collection"'), 'single', 'single'],
] as const)('ideas are matched against %s', async (_, bricks, stored, wanted, expected) => {
  const { parts } = openParts(bricks, stored)
  await parts.load(wanted)
  expect(parts.state).toMatchObject({ status: 'success', selectedSource: expected })
})

it('keeps to a fresh scan while other parts change, until the user chooses', async () => {
  const { parts, events, kept } = openParts([5, 5, 0], choice('"collection"'))
  void parts.load('single')
  events.send('PartsChanged', {})
  await vi.waitFor(() => expect(parts.state.selectedSource).toBe('single'))
  await parts.load()
  expect(parts.state.selectedSource).toBe('single')

  void parts.load('single')
  parts.partsSourceSelected('collection')
  await vi.waitFor(() => expect(parts.state.status).toBe('success'))
  expect(parts.state.selectedSource).toBe('collection')
  expect(Object.fromEntries(kept)).toMatchObject(choice('"collection"'))
})

it('begins with what was there last, which is no answer yet, and with nothing for another user', async () => {
  const { parts, kept } = openParts([0, 7, 5], choice('"multiscan"'))
  await parts.load()
  const next = openParts([3, 7, 0], Object.fromEntries(kept))
  expect(next.parts.state).toEqual({
    ...parts.state,
    status: 'initial',
    isLoaded: false,
  })
  await next.parts.load()
  expect(next.parts.state).toMatchObject({ isLoaded: true, selectedSource: 'single' })

  next.away()
  next.events.send('UserChanged', {})
  expect(next.parts.state).toMatchObject({ selectedSource: null, data: { collection: { brickCount: 0 } } })
  const { state } = openParts([0, 0, 0], Object.fromEntries(next.kept)).parts
  expect(state.selectedSource).toBeNull()
})

it('tells of changes that another phone has made, and of nothing else', async () => {
  const { api, parts, events, away } = openParts([5, 5, 0])
  await parts.load()
  const told = vi.fn()
  events.on('PartsChanged', told)
  await parts.checkOtherDevices()
  away()
  await parts.checkOtherDevices()
  expect(told).not.toHaveBeenCalled()
  expect(parts.state.status).toBe('success')

  // Only the colour of a brick is another.
  const { user_parts_data } = answer([5, 5, 0])
  const current_scan = { ...user_parts_data.current_scan, last_change: 2 }
  api.request.mockResolvedValueOnce({ user_parts_data: { ...user_parts_data, current_scan } })
  await parts.checkOtherDevices()
  expect(told).toHaveBeenCalledExactlyOnceWith({ isElsewhere: true })
  await vi.waitFor(() => expect(parts.state.status).toBe('success'))

  api.request.mockImplementation(async () => answer([5, 5, 20]))
  await parts.checkOtherDevices()
  expect(told).toHaveBeenCalledTimes(2)
  await vi.waitFor(() => expect(parts.state.data.multiscan.brickCount).toBe(20))
})

it('says in which pocket the pile is that another phone has replaced', async () => {
  const { api, parts, events } = openParts([5, 0, 0])
  const photo = (url: string) => ({ media: { image_preview: { url } } })
  const withPhotos = (pile: string, ...pockets: string[]) => ({
    user_parts_data: {
      current_scan: { brick_count: 5, ...photo(pile) },
      multiscan: { items: pockets.map((url, index) => ({ scan_number: index + 1, ...photo(url) })) },
    },
  })
  const told = vi.fn()
  events.on('PileMovedToPocket', told)
  for (const answer of [withPhotos('a', 'x'), withPhotos('b', 'x'), withPhotos('c', 'x', 'b')]) {
    api.request.mockResolvedValueOnce(answer as never)
    await parts.load()
  }
  expect(told.mock.calls).toEqual([[{ pocket: 2 }]])

  // Both phones have kept one at the same moment: this one never saw its own in the answer.
  api.request.mockResolvedValueOnce(withPhotos('e', 'x', 'b', 'd') as never)
  events.send('PartsChanged', {
    source: 'single',
    pile: toPileInfo(5, 'd', { scanDate: null, isDemo: false }),
  })
  await vi.waitFor(() => expect(told).toHaveBeenLastCalledWith({ pocket: 3 }))
})

it('a failure keeps what was known, and the scan is there once the server is back', async () => {
  const { parts, events, away } = openParts([7, 5, 0])
  parts.partsSourceSelected('collection')
  await parts.load()
  const { data } = parts.state
  away()
  await parts.load('single')
  expect(parts.state).toMatchObject({ status: 'error', isLoaded: true, selectedSource: 'collection', data })

  events.send('ConnectionRestored', {})
  await vi.waitFor(() => expect(parts.state.status).toBe('success'))
  expect(parts.state.selectedSource).toBe('single')
})

it('a first failure is no empty workshop', async () => {
  const { parts, away } = openParts([7, 0, 0])
  away()
  await parts.load()
  expect(parts.state).toMatchObject({ status: 'error', isLoaded: false })
})

it('a late answer changes nothing, and nothing of one user is shown to the next', async () => {
  const { api, parts, events } = openParts([1, 0, 0])
  api.request.mockImplementationOnce(async () => {
    await new Promise((resolve) => setTimeout(resolve, 20))
    return answer([99, 0, 0])
  })
  await Promise.all([parts.load(), parts.load()])
  expect(parts.state.data.single.brickCount).toBe(1)

  api.request.mockReturnValueOnce(new Promise(() => {}))
  events.send('UserChanged', {})
  expect(parts.state).toMatchObject({
    isLoaded: false,
    selectedSource: null,
    data: { single: { brickCount: 0 } },
  })
})

it('names the situation in statistics', async () => {
  const { api, parts } = openParts([0, 5, 0])
  expect(workshopSourceName(parts.state)).toBe('without_parts_source')
  await parts.load()
  expect(workshopSourceName(parts.state, 3)).toBe('sets')
  expect(workshopSourceName(parts.state, 0)).toBe('empty')
  api.request.mockResolvedValueOnce(answer([5, 5, 0], true))
  await parts.load('single')
  expect(workshopSourceName(parts.state)).toBe('demo')
})
