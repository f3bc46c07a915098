import { expect, test, vi } from 'vitest'
import { ApiError } from '../../../core/api/api'
import { failOffline } from '../../../core/testing'
import { PomAddPart, PomBBoxByScan, PomDeletePart, PomUpdateParts } from '../operations.generated'
import { EditableBricks } from './editable-bricks'
import { brick, mockBrickUpdates, brickResponse, pileServices } from './testing'

function createPile(ids = ['a', 'b', 'c']) {
  const services = pileServices()
  const savedBricks = mockBrickUpdates(
    services,
    ids.map((id) => brickResponse(id)),
  )
  const pile = new EditableBricks(services, ({ scanId }) => scanId === 'pocket')
  pile.bricksLoaded(ids.map((id) => brick(id)))
  const shown = () =>
    pile.state.bricks.map(({ partId, isAvailable }) => (isAvailable ? partId : `-${partId}`))
  const brickOf = (id: string) => pile.state.bricks.find(({ partId }) => partId === id)!
  return { services, savedBricks, pile, shown, brickOf }
}

test('quick taps are shown immediately and saved in order, even if one fails', async () => {
  const { services, pile, shown, brickOf } = createPile()
  const order: string[] = []
  services.mockOperation(PomUpdateParts, async ({ parts }) => {
    const [change] = [parts].flat()
    // The first request takes longest.
    await new Promise((done) => setTimeout(done, change!.part_id === 'a' ? 20 : 0))
    order.push(change!.part_id)
    if (change!.part_id === 'b') return failOffline()
    return { update_pom_part: { parts: [brickResponse(change!.part_id, { is_available: false })] } }
  })
  const saved = ['a', 'b', 'c'].map((id) => pile.bricksChanged([brickOf(id)], { isAvailable: false }))
  expect(shown()).toEqual(['-a', '-b', '-c'])
  expect((await Promise.allSettled(saved)).map(({ status }) => status)).toEqual([
    'fulfilled',
    'rejected',
    'fulfilled',
  ])
  expect(order).toEqual(['a', 'b', 'c'])
  expect(shown()).toEqual(['-a', 'b', '-c'])
})

test.each<[string, (services: ReturnType<typeof pileServices>) => void]>([
  ['leaves the app', ({ status }) => status.appVisibilityChanged('background')],
  ['signs out', ({ events }) => events.send('SignOutStarted', { waitUntil: () => {} })],
])('queued changes are sent when the user %s, even if the page has closed', async (_name, leave) => {
  const { services, pile, brickOf } = createPile()
  services.mockOperation(PomUpdateParts, () => new Promise<never>(() => {}))
  for (const id of ['a', 'b', 'c']) void pile.bricksChanged([brickOf(id)], { isAvailable: false })
  await vi.waitFor(() => expect(services.requestsOf(PomUpdateParts)).toHaveLength(1))
  pile.close()
  leave(services)
  await vi.waitFor(() => expect(services.requestsOf(PomUpdateParts)).toHaveLength(3))
})

test('the last change of a brick stays if the response to an earlier one arrives last', async () => {
  const { services, pile, shown, brickOf } = createPile(['a'])
  const responses: (() => void)[] = []
  services.mockOperation(PomUpdateParts, ({ parts }) => {
    const { is_available } = [parts].flat()[0]!
    return new Promise((resolve) =>
      responses.push(() => resolve({ update_pom_part: { parts: [brickResponse('a', { is_available })] } })),
    )
  })
  const saved = [false, true].map((isAvailable) => pile.bricksChanged([brickOf('a')], { isAvailable }))
  services.status.appVisibilityChanged('background')
  await vi.waitFor(() => expect(responses).toHaveLength(2))
  for (const respond of responses.toReversed()) {
    respond()
    await new Promise((done) => setTimeout(done))
  }
  await Promise.all(saved)
  expect(shown()).toEqual(['a'])
})

test('a page that opens while a brick is being saved shows the change, even if its response is older', async () => {
  const { services, pile, brickOf } = createPile(['a'])
  const nextPage = new EditableBricks(services, () => true)
  await pile.bricksChanged([brickOf('a')], { isAvailable: false })
  nextPage.bricksLoaded([brick('a')])
  expect(nextPage.state.bricks.map(({ isAvailable }) => isAvailable)).toEqual([false])
})

test('a page adopts no bricks from the page of another pocket', async () => {
  const { services, pile, brickOf } = createPile(['a'])
  const otherPocket = new EditableBricks(services, ({ scanId }) => scanId === 'other')
  otherPocket.bricksLoaded([brick('x', { scanId: 'other' })])
  await pile.bricksChanged([brickOf('a')], { isAvailable: false })
  expect(await otherPocket.whenSaved()).toEqual([brick('x', { scanId: 'other' })])
})

test('changing several bricks keeps their other properties and the changes made meanwhile', async () => {
  const { services, savedBricks, pile, brickOf } = createPile()
  const many = pile.bricksChanged(pile.state.bricks, { colorName: 'Blues', isTransparent: false })
  const single = pile.bricksChanged([brickOf('b')], { partNum: '3003' })
  await Promise.all([many, single])
  expect(services.requestsOf(PomUpdateParts)[0]).toMatchObject({
    parts: ['a', 'b', 'c'].map((part_id) => ({ part_id, color_name: 'Blues' })),
  })
  expect(services.requestsOf(PomUpdateParts)[0]!.parts).not.toMatchObject([
    { part_num: expect.anything() as string },
  ])
  expect(pile.state.bricks.map(({ colorName, partNum }) => `${colorName} ${partNum}`)).toEqual([
    'Blues 3001',
    'Blues 3003',
    'Blues 3001',
  ])
  expect(savedBricks.get('b')).toMatchObject({ color_name: 'Blues', part_num: '3003' })
})

test('a brick deleted on another phone disappears when it is changed, and the other bricks are saved', async () => {
  const { services, pile, shown } = createPile()
  services.mockOperation(PomUpdateParts, ({ parts }) => {
    const existing = [parts].flat().filter((part) => part?.part_id !== 'b')
    return {
      update_pom_part: {
        parts: existing.map((part) => brickResponse(part!.part_id, { is_available: false })),
      },
    }
  })
  await pile.bricksChanged(pile.state.bricks.slice(0, 2), { isAvailable: false })
  expect(shown()).toEqual(['-a', 'c'])
})

test('a box that cannot be saved is reverted, and can be drawn again', async () => {
  const { services, pile, shown, brickOf } = createPile()
  services.mockOperation(PomAddPart, failOffline)
  const moved = { ...brickOf('a'), boundingBox: { left: 0.5, top: 0.5, right: 0.6, bottom: 0.6 } }
  const savings = [pile.saveBox(moved), pile.saveBox(brick('new'))]
  expect(shown()).toEqual(['a', 'b', 'c', 'new'])
  expect(pile.state.recognising).toEqual(new Set(['a', 'new']))
  for (const saving of savings) await expect(saving).rejects.toThrow(ApiError)
  expect([shown(), brickOf('a').boundingBox.left, pile.state.recognising.size]).toEqual([
    ['a', 'b', 'c'],
    0.1,
    0,
  ])

  services.mockOperation(PomAddPart, ({ bbox_id }) => ({
    add_scan_part: { part: brickResponse(bbox_id!, { part_num: '3622' }) },
  }))
  await pile.saveBox(moved)
  expect(brickOf('a').partNum).toBe('3622')
})

test('a box that was saved although its response was lost appears once the server is reachable again', async () => {
  const { services, pile, shown, brickOf } = createPile()
  const otherPage = new EditableBricks(services, () => true)
  otherPage.bricksLoaded([brickOf('a')])
  services.mockOperation(PomAddPart, failOffline)
  await expect(pile.saveBox(brick('new'))).rejects.toThrow(ApiError)
  const scan_bboxes = ['b', 'c', 'new'].map((id) => brickResponse(id))
  services.mockOperation(PomBBoxByScan, () => ({ scan_bboxes }))
  services.events.send('ConnectionRestored', {})
  await pile.whenSaved()
  expect(shown()).toEqual(['b', 'c', 'new'])
  expect(otherPage.state.bricks.map(({ partId }) => partId)).toEqual(['b', 'c', 'new'])
})

test('changes are saved after the page has closed, and announced once', async () => {
  vi.useFakeTimers()
  const { services, savedBricks, pile, brickOf } = createPile()
  const otherPage = new EditableBricks(services, () => true)
  otherPage.bricksLoaded([brickOf('a'), brickOf('b')])
  const onPartsChanged = vi.fn<() => void>()
  services.events.on('PartsChanged', onPartsChanged)
  services.mockOperation(PomDeletePart, () => ({ delete_pom_part: { success: true } }))

  void pile.bricksChanged([brickOf('a')], { isAvailable: false })
  const last = pile.brickDeleted(brickOf('b'))
  pile.close()
  await last
  expect(savedBricks.get('a')).toMatchObject({ is_available: false })
  expect(otherPage.state.bricks).toMatchObject([{ partId: 'a', isAvailable: false }])
  await vi.runAllTimersAsync()
  expect(onPartsChanged).toHaveBeenCalledTimes(1)
  vi.useRealTimers()
})
