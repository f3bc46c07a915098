import { expect, it, vi } from 'vitest'
import { ApiError } from '../../core/api/api'
import { AppEventBus } from '../../core/events'
import { toPileInfo } from '../../core/models/user-parts-info'
import { memoryStorage, Preferences } from '../../core/storage/preferences'
import { workshopSourceName } from './source-name'
import { UserPartsDataBloc } from './user-parts-bloc'

/** Numbers of bricks in the quick-play scan, in sets and in pockets. */
type BrickCounts = readonly [number, number, number]

const createResponse = ([scan, sets, pockets]: BrickCounts, is_demo = false) => ({
  user_parts_data: {
    current_scan: { brick_count: scan, is_demo },
    user_sets: { total_brick_count: sets },
    multiscan: { total_brick_count: pockets, total_scan_count: Math.min(pockets, 1) },
  },
})

function createUserParts(bricks: BrickCounts, stored: Record<string, string> = {}) {
  const api = { request: vi.fn(async () => createResponse(bricks)) }
  const events = new AppEventBus()
  const storage = new Map(Object.entries(stored))
  const preferences = new Preferences(memoryStorage(storage))
  const analytics = { logAnalyticsEvent: () => {} }
  const parts = new UserPartsDataBloc({
    api: api as never,
    events,
    preferences,
    analytics: analytics as never,
  })
  const failNextRequest = () => api.request.mockRejectedValueOnce(new ApiError('Away', 'offline'))
  return { api, events, parts, storage, failNextRequest }
}

const storedSource = (name: string) => ({ last_ideas_data_source: name })

it.each([
  ['the first source that has parts', [0, 5, 5], {}, undefined, 'collection'],
  ['no source if there are no parts', [0, 0, 0], {}, undefined, null],
  ['the source that was selected last', [5, 5, 5], storedSource('"multiscan"'), undefined, 'multiscan'],
  [
    'another source if the selected one has no parts',
    [5, 0, 0],
    storedSource('"collection"'),
    undefined,
    'single',
  ],
  [
    'another source if the saved one is unknown',
    [5, 5, 0],
    storedSource('"Collection"'),
    undefined,
    'single',
  ],
  [
    'another source if the saved one is invalid JSON',
    [5, 5, 0],
    storedSource('collection'),
    undefined,
    'single',
  ],
  [
    'the source of a new scan, even if it is empty',
    [0, 5, 0],
    storedSource('"collection"'),
    'single',
    'single',
  ],
] as const)('ideas are matched against %s', async (_, bricks, stored, scanSource, expected) => {
  const { parts } = createUserParts(bricks, stored)
  await parts.load(scanSource)
  expect(parts.state).toMatchObject({ status: 'success', selectedSource: expected })
})

it('a new scan stays selected while other parts change, until the user selects another source', async () => {
  const { parts, events, storage } = createUserParts([5, 5, 0], storedSource('"collection"'))
  void parts.load('single')
  events.send('PartsChanged', {})
  await vi.waitFor(() => expect(parts.state.selectedSource).toBe('single'))
  await parts.load()
  expect(parts.state.selectedSource).toBe('single')
  // The phone may close the app, and the user continues later.
  const reopened = createUserParts([5, 5, 0], Object.fromEntries(storage)).parts
  await reopened.load()
  expect(reopened.state.selectedSource).toBe('single')

  void parts.load('single')
  parts.partsSourceSelected('collection')
  await vi.waitFor(() => expect(parts.state.status).toBe('success'))
  expect(parts.state.selectedSource).toBe('collection')
  expect(Object.fromEntries(storage)).toMatchObject(storedSource('"collection"'))
})

it('shows the saved parts until the server has responded, but not to another user', async () => {
  const { parts, storage } = createUserParts([0, 7, 5], storedSource('"multiscan"'))
  await parts.load()
  const restarted = createUserParts([3, 7, 0], Object.fromEntries(storage))
  expect(restarted.parts.state).toEqual({
    ...parts.state,
    status: 'initial',
    isLoaded: false,
  })
  await restarted.parts.load()
  expect(restarted.parts.state).toMatchObject({ isLoaded: true, selectedSource: 'single' })

  restarted.failNextRequest()
  restarted.events.send('UserChanged', {})
  expect(restarted.parts.state).toMatchObject({
    selectedSource: null,
    data: { collection: { brickCount: 0 } },
  })
  const { state } = createUserParts([0, 0, 0], Object.fromEntries(restarted.storage)).parts
  expect(state.selectedSource).toBeNull()
})

it('announces changes from another phone, and nothing else', async () => {
  const { api, parts, events, failNextRequest } = createUserParts([5, 5, 0])
  await parts.load()
  const onPartsChanged = vi.fn()
  events.on('PartsChanged', onPartsChanged)
  await parts.checkOtherDevices()
  failNextRequest()
  await parts.checkOtherDevices()
  expect(onPartsChanged).not.toHaveBeenCalled()
  expect(parts.state.status).toBe('success')

  // Only the colour of a brick has changed, so all counts are the same.
  const { user_parts_data } = createResponse([5, 5, 0])
  const current_scan = { ...user_parts_data.current_scan, last_change: 2 }
  api.request.mockResolvedValueOnce({ user_parts_data: { ...user_parts_data, current_scan } })
  await parts.checkOtherDevices()
  expect(onPartsChanged).toHaveBeenCalledExactlyOnceWith({ isFromOtherDevice: true })
  await vi.waitFor(() => expect(parts.state.status).toBe('success'))

  api.request.mockImplementation(async () => createResponse([5, 5, 20]))
  await parts.checkOtherDevices()
  expect(onPartsChanged).toHaveBeenCalledTimes(2)
  await vi.waitFor(() => expect(parts.state.data.multiscan.brickCount).toBe(20))
})

it('says which pocket holds the old pile after another phone has replaced it', async () => {
  const { api, parts, events } = createUserParts([5, 0, 0])
  const photo = (url: string) => ({ media: { image_preview: { url } } })
  const createPhotoResponse = (pile: string, ...pockets: string[]) => ({
    user_parts_data: {
      current_scan: { brick_count: 5, ...photo(pile) },
      multiscan: { items: pockets.map((url, index) => ({ scan_number: index + 1, ...photo(url) })) },
    },
  })
  const onPileMoved = vi.fn()
  events.on('PileMovedToPocket', onPileMoved)
  for (const response of [
    createPhotoResponse('a', 'x'),
    createPhotoResponse('b', 'x'),
    createPhotoResponse('c', 'x', 'b'),
  ]) {
    api.request.mockResolvedValueOnce(response as never)
    await parts.load()
  }
  expect(onPileMoved.mock.calls).toEqual([[{ pocket: 2 }]])

  // This phone saves the quick-play scan `d`, then another phone saves `e`. This phone's next response
  // contains `e` as the quick-play scan, and `d` as a pocket.
  api.request.mockResolvedValueOnce(createPhotoResponse('e', 'x', 'b', 'd') as never)
  events.send('PartsChanged', {
    source: 'single',
    pile: toPileInfo(5, 'd', { scanDate: null, isDemo: false }),
  })
  await vi.waitFor(() => expect(onPileMoved).toHaveBeenLastCalledWith({ pocket: 3 }))
})

it('a failed load keeps the known parts and is retried when the server is back', async () => {
  const { parts, events, failNextRequest } = createUserParts([7, 5, 0])
  parts.partsSourceSelected('collection')
  await parts.load()
  const { data } = parts.state
  failNextRequest()
  await parts.load('single')
  expect(parts.state).toMatchObject({ status: 'error', isLoaded: true, selectedSource: 'collection', data })

  events.send('ConnectionRestored', {})
  await vi.waitFor(() => expect(parts.state.status).toBe('success'))
  expect(parts.state.selectedSource).toBe('single')
})

it('a failed first load does not count as an empty workshop', async () => {
  const { parts, failNextRequest } = createUserParts([7, 0, 0])
  failNextRequest()
  await parts.load()
  expect(parts.state).toMatchObject({ status: 'error', isLoaded: false })
})

it('ignores outdated responses, and shows no parts of the previous user', async () => {
  const { api, parts, events } = createUserParts([1, 0, 0])
  api.request.mockImplementationOnce(async () => {
    await new Promise((resolve) => setTimeout(resolve, 20))
    return createResponse([99, 0, 0])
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

it('names the source of parts for analytics', async () => {
  const { api, parts } = createUserParts([0, 5, 0])
  expect(workshopSourceName(parts.state)).toBe('without_parts_source')
  await parts.load()
  expect(workshopSourceName(parts.state, 3)).toBe('sets')
  expect(workshopSourceName(parts.state, 0)).toBe('empty')
  api.request.mockResolvedValueOnce(createResponse([5, 5, 0], true))
  await parts.load('single')
  expect(workshopSourceName(parts.state)).toBe('demo')
})
