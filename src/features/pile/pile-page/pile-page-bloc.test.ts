import { expect, test, vi } from 'vitest'
import { ApiError } from '../../../core/api/api'
import { failOffline, testServices } from '../../../core/testing'
import { PomScansSummary } from '../../pockets/operations.generated'
import { PomBBoxByScan, PomUpdateParts, PomUpdateScan, QuickPlayScan } from '../operations.generated'
import { brickResponse, mockBrickUpdates, brickServices } from '../bricks/testing'
import { groupBricks } from './pile-groups'
import { PilePageBloc } from './pile-page-bloc'

const bricks = [
  brickResponse('slope', {
    part_num: '3040',
    part: { part_num: '3040', category: { group: 'Bricks' } } as never,
  }),
  brickResponse('tile', {
    part_num: '3069b',
    part: { part_num: '3069b', category: { group: 'Plates' } } as never,
  }),
  brickResponse('brick', {
    part_num: '3001',
    part: { part_num: '3001', category: { group: 'Bricks' } } as never,
  }),
  brickResponse('unnamed', { part_num: 'Unknown', color_name: 'Blues' }),
]

async function openPilePage() {
  const services = testServices()
  const savedBricks = mockBrickUpdates(services, bricks)
  services.mockOperation(PomScansSummary, () => ({
    user_scans_summary: [{ scan_id: 'pocket', scan_name: 'Rainy Sunday', scan_number: 3 }],
  }))
  services.mockOperation(PomBBoxByScan, () => ({ scan_bboxes: [...savedBricks.values()] }))
  const page = new PilePageBloc(brickServices(services), 'pocket')
  await page.load()
  const groups = () =>
    groupBricks(page.state.shownBricks).map(
      ([name, bricks]) => `${name}: ${bricks.map(({ partId }) => partId).join(' ')}`,
    )
  const brickOf = (id: string) => page.pile.state.bricks.find(({ partId }) => partId === id)!
  return { services, savedBricks, page, groups, brickOf }
}

test('a removed brick keeps its position until the pile is sorted again', async () => {
  const { page, groups, brickOf } = await openPilePage()
  const before = ['Bricks: brick slope', 'Plates: tile', 'Unknown: unnamed']
  expect(groups()).toEqual(before)
  await page.brickAvailabilityToggled(brickOf('brick'))
  expect(groups()).toEqual(before)
  expect(brickOf('brick').isAvailable).toBe(false)

  page.colorTapped('Reds')
  expect(groups()).toEqual(['Bricks: slope', 'Plates: tile', 'Removed: brick'])
  await page.brickColorChanged(brickOf('slope'), { name: 'Greens', isTransparent: false })
  expect(groups(), 'a brick in another colour is filtered out').toEqual(['Plates: tile', 'Removed: brick'])
  page.colorTapped('Reds')
  expect(groups()).toEqual(['Bricks: slope', 'Plates: tile', 'Unknown: unnamed', 'Removed: brick'])
})

test('a pocket that cannot be renamed keeps its name, unless only the response was lost', async () => {
  const { services, page } = await openPilePage()
  const named = () => page.state.scans.map(({ scanNumber, scanName }) => `${scanNumber} ${scanName}`)
  services.mockOperation(PomUpdateScan, failOffline)
  const saving = page.scanNameChanged({ number: 4, name: 'Grays' })
  expect(named()).toEqual(['4 Grays'])
  await expect(saving).rejects.toThrow(ApiError)
  expect(named()).toEqual(['3 Rainy Sunday'])

  services.mockOperation(PomScansSummary, () => ({
    user_scans_summary: [{ scan_id: 'pocket', scan_name: 'Grays', scan_number: 4 }],
  }))
  services.events.send('ConnectionRestored', {})
  await vi.waitFor(() => expect(named()).toEqual(['4 Grays']))
})

test.each([
  [['refused', 'saved'], { scanNumber: 5, scanName: 'Blues' }],
  [['saved', 'refused'], { scanNumber: 4, scanName: 'Grays' }],
  [['refused', 'refused'], { scanNumber: 3, scanName: 'Rainy Sunday' }],
])('a pocket renamed twice shows the name that was saved last: %j', async (outcomes, expected) => {
  const { services, page } = await openPilePage()
  services.mockOperation(PomUpdateScan, ({ scanNumber }) => ({
    update_pom_scan: { success: outcomes[scanNumber! - 4] === 'saved' },
  }))
  await Promise.allSettled([
    page.scanNameChanged({ number: 4, name: 'Grays' }),
    page.scanNameChanged({ number: 5, name: 'Blues' }),
  ])
  expect(page.state.scans).toMatchObject([expected])
})

test('a new name stays if the page reloads with the old one while it is being saved', async () => {
  const { services, page } = await openPilePage()
  let respond = () => {}
  services.mockOperation(
    PomUpdateScan,
    () => new Promise((resolve) => (respond = () => resolve({ update_pom_scan: { success: true } }))),
  )
  const saving = page.scanNameChanged({ number: 4, name: 'Grays' })
  await page.load()
  respond()
  await saving
  expect(page.state.scans).toMatchObject([{ scanNumber: 4, scanName: 'Grays' }])
})

test('a quick-play pile shows how many of its bricks were reviewed, and is known without bricks, too', async () => {
  const { services } = await openPilePage()
  services.mockOperation(QuickPlayScan, () => ({
    user_parts_data: { current_scan: { scan_id: 'pocket', brick_count: 4, verified_part_count: 3 } },
  }))
  const page = new PilePageBloc(brickServices(services), undefined)
  await page.load()
  expect(page.state.scans).toMatchObject([{ id: 'pocket', verifiedParts: 3 }])
  services.mockOperation(PomBBoxByScan, () => ({ scan_bboxes: [] }))
  await page.load()
  expect(page.state).toMatchObject({ scans: [{ id: 'pocket' }], shownBricks: [] })
})

test('a quick-play pile that another phone has replaced makes way for the new one', async () => {
  const { services } = await openPilePage()
  services.mockOperation(QuickPlayScan, () => ({ user_parts_data: null }))
  const page = new PilePageBloc(brickServices(services), undefined)
  await page.load()
  services.mockOperation(PomBBoxByScan, () => ({ scan_bboxes: [brickResponse('new', { scan_id: 'newer' })] }))
  services.events.send('PileMovedToPocket', { pocket: 4 })
  await vi.waitFor(() => expect(page.state.shownBricks).toMatchObject([{ partId: 'new' }]))
})

test('a pocket deleted on another phone disappears when the pockets are reloaded', async () => {
  const { services, page } = await openPilePage()
  await page.services.scans.load()
  services.mockOperation(PomScansSummary, () => ({ user_scans_summary: [] }))
  services.events.send('PartsChanged', {})
  await vi.waitFor(() => expect(page.state).toMatchObject({ status: 'gone', shownBricks: [], scans: [] }))
})

test('a brick deleted on another phone disappears when it is tapped', async () => {
  const { services, page, groups, brickOf } = await openPilePage()
  services.mockOperation(PomUpdateParts, () => ({ update_pom_part: { parts: [] } }))
  await page.brickAvailabilityToggled(brickOf('brick'))
  expect(groups()).toEqual(['Bricks: slope', 'Plates: tile', 'Unknown: unnamed'])
})

test('shows changes from another phone, and keeps the changes made meanwhile', async () => {
  const { services, savedBricks, page, brickOf } = await openPilePage()
  const removeOnOtherPhone = (id: string) => {
    savedBricks.set(id, { ...savedBricks.get(id)!, is_available: false })
    services.events.send('PartsChanged', { isFromOtherDevice: true })
  }
  removeOnOtherPhone('tile')
  await vi.waitFor(() => expect(brickOf('tile').isAvailable).toBe(false))

  let respond = () => {}
  const outdatedBricks = [...savedBricks.values()]
  services.mockOperation(PomBBoxByScan, () => {
    services.mockOperation(PomBBoxByScan, () => ({ scan_bboxes: [...savedBricks.values()] }))
    return new Promise((resolve) => (respond = () => resolve({ scan_bboxes: outdatedBricks })))
  })
  removeOnOtherPhone('slope')
  await vi.waitFor(() => expect(services.requestsOf(PomBBoxByScan)).toHaveLength(3))
  await page.brickAvailabilityToggled(brickOf('brick'))
  respond()
  await vi.waitFor(() => expect(brickOf('slope').isAvailable).toBe(false))
  expect(brickOf('brick').isAvailable).toBe(false)

  services.mockOperation(PomBBoxByScan, failOffline)
  removeOnOtherPhone('unnamed')
  await vi.waitFor(() => expect(services.requestsOf(PomBBoxByScan)).toHaveLength(5))
  expect(page.state.status).toBe('success')
})

test('the pile disappears when the user changes', async () => {
  const { services, page } = await openPilePage()
  services.mockOperation(PomBBoxByScan, failOffline)
  services.events.send('UserChanged', {})
  await vi.waitFor(() => expect(page.state.status).toBe('error'))
  expect([page.state.shownBricks, page.state.scans, page.pile.state.bricks]).toEqual([[], [], []])
})
