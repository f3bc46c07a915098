import { expect, test, vi } from 'vitest'
import { ApiError } from '../../../core/api/api'
import { failOffline, testServices } from '../../../core/testing'
import { PomScansSummary } from '../../pockets/operations.generated'
import { PomBBoxByScan, PomUpdateParts, PomUpdateScan, QuickPlayScan } from '../operations.generated'
import { partResponse, mockPartUpdates, partServices } from '../parts/testing'
import { groupParts } from './pile-groups'
import { PilePageBloc } from './pile-page-bloc'

const bricks = [
  partResponse('slope', {
    part_num: '3040',
    part: { part_num: '3040', category: { group: 'Bricks' } } as never,
  }),
  partResponse('tile', {
    part_num: '3069b',
    part: { part_num: '3069b', category: { group: 'Plates' } } as never,
  }),
  partResponse('brick', {
    part_num: '3001',
    part: { part_num: '3001', category: { group: 'Bricks' } } as never,
  }),
  partResponse('riddle', { part_num: 'Unknown', color_name: 'Blues' }),
]

async function open() {
  const services = testServices()
  const kept = mockPartUpdates(services, bricks)
  services.mockOperation(PomScansSummary, () => ({
    user_scans_summary: [{ scan_id: 'pocket', scan_name: 'Rainy Sunday', scan_number: 3 }],
  }))
  services.mockOperation(PomBBoxByScan, () => ({ scan_bboxes: [...kept.values()] }))
  const page = new PilePageBloc(partServices(services), 'pocket')
  await page.load()
  const groups = () =>
    groupParts(page.state.shown).map(
      ([name, parts]) => `${name}: ${parts.map(({ partId }) => partId).join(' ')}`,
    )
  const part = (id: string) => page.pile.state.parts.find(({ partId }) => partId === id)!
  return { services, kept, page, groups, part }
}

test('a tapped brick keeps its place until the pile is sorted anew', async () => {
  const { page, groups, part } = await open()
  const before = ['Bricks: brick slope', 'Plates: tile', 'Unknown: riddle']
  expect(groups()).toEqual(before)
  await page.partAvailabilityToggled(part('brick'))
  expect(groups()).toEqual(before)
  expect(part('brick').isAvailable).toBe(false)

  page.colorTapped('Reds')
  expect(groups()).toEqual(['Bricks: slope', 'Plates: tile', 'Removed: brick'])
  await page.partColorChanged(part('slope'), { name: 'Greens', isTransparent: false })
  expect(groups(), 'its colour is no longer asked for').toEqual(['Plates: tile', 'Removed: brick'])
  page.colorTapped('Reds')
  expect(groups()).toEqual(['Bricks: slope', 'Plates: tile', 'Unknown: riddle', 'Removed: brick'])
})

test('a pocket that can not be renamed is called as before', async () => {
  const { services, page } = await open()
  const named = () => page.state.scans.map(({ scanNumber, scanName }) => `${scanNumber} ${scanName}`)
  services.mockOperation(PomUpdateScan, failOffline)
  const saving = page.scanNameChanged({ number: 4, name: 'Grays' })
  expect(named()).toEqual(['4 Grays'])
  await expect(saving).rejects.toThrow(ApiError)
  expect(named()).toEqual(['3 Rainy Sunday'])
})

test('the pile for quick play knows how much of it was reviewed', async () => {
  const { services } = await open()
  services.mockOperation(QuickPlayScan, () => ({
    user_parts_data: { current_scan: { brick_count: 4, verified_part_count: 3 } },
  }))
  const page = new PilePageBloc(partServices(services), undefined)
  await page.load()
  expect(page.state.scans).toMatchObject([{ id: 'pocket', verifiedParts: 3 }])
})

test('a pocket that another phone has deleted is gone here too, once the phone hears of it', async () => {
  const { services, page } = await open()
  await page.services.scans.load()
  services.mockOperation(PomScansSummary, () => ({ user_scans_summary: [] }))
  services.events.send('PartsChanged', {})
  await vi.waitFor(() => expect(page.state).toMatchObject({ status: 'gone', shown: [], scans: [] }))
})

test('a brick that another phone has deleted is gone here too, once it is tapped', async () => {
  const { services, page, groups, part } = await open()
  services.mockOperation(PomUpdateParts, () => ({ update_pom_part: { parts: [] } }))
  await page.partAvailabilityToggled(part('brick'))
  expect(groups()).toEqual(['Bricks: slope', 'Plates: tile', 'Unknown: riddle'])
})

test('bricks that another phone has taken out are out here too, and what is done meanwhile stays done', async () => {
  const { services, kept, page, part } = await open()
  const takenElsewhere = (id: string) => {
    kept.set(id, { ...kept.get(id)!, is_available: false })
    services.events.send('PartsChanged', { isElsewhere: true })
  }
  takenElsewhere('tile')
  await vi.waitFor(() => expect(part('tile').isAvailable).toBe(false))

  let arrive = () => {}
  const late = [...kept.values()]
  services.mockOperation(PomBBoxByScan, () => {
    services.mockOperation(PomBBoxByScan, () => ({ scan_bboxes: [...kept.values()] }))
    return new Promise((resolve) => (arrive = () => resolve({ scan_bboxes: late })))
  })
  takenElsewhere('slope')
  await vi.waitFor(() => expect(services.requestsOf(PomBBoxByScan)).toHaveLength(3))
  await page.partAvailabilityToggled(part('brick'))
  arrive()
  await vi.waitFor(() => expect(part('slope').isAvailable).toBe(false))
  expect(part('brick').isAvailable).toBe(false)

  services.mockOperation(PomBBoxByScan, failOffline)
  takenElsewhere('riddle')
  await vi.waitFor(() => expect(services.requestsOf(PomBBoxByScan)).toHaveLength(5))
  expect(page.state.status).toBe('success')
})

test('another user finds nothing of the pile', async () => {
  const { services, page } = await open()
  services.mockOperation(PomBBoxByScan, failOffline)
  services.events.send('UserChanged', {})
  await vi.waitFor(() => expect(page.state.status).toBe('error'))
  expect([page.state.shown, page.state.scans, page.pile.state.parts]).toEqual([[], [], []])
})
