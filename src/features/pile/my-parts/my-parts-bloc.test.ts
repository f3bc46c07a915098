import { expect, it, vi } from 'vitest'
import { unknownShape } from '../../../core/models/part-shape'
import { failOffline, testServices } from '../../../core/testing'
import { PomPartsSummary, PomSearchParts } from '../../catalogue/operations.generated'
import { PomScansSummary } from '../../pockets/operations.generated'
import { partResponse, mockPartUpdates, partServices } from '../parts/testing'
import { MyPartsBloc } from './my-parts-bloc'

it('counts again what a search has found once bricks were taken out', async () => {
  const services = testServices()
  services.mockOperation(PomPartsSummary, failOffline)
  services.mockOperation(PomScansSummary, failOffline)
  let userQuantity = 4
  services.mockOperation(PomSearchParts, () => ({
    part_search: { edges: [{ part_num: '3001', user_quantity: userQuantity }] },
  }))
  const parts = new MyPartsBloc(partServices(services) as MyPartsBloc['services'])
  parts.browser.textChanged('3001')
  await parts.browser.searchRequested()
  userQuantity = 2
  services.events.send('PartsChanged', {})
  await vi.waitFor(() => expect(parts.browser.state.results).toMatchObject([{ userQuantity: 2 }]))
})

it('the last unknown brick stays in sight after a tap, so that it can come back or get a name', async () => {
  const services = testServices()
  const riddle = partResponse('riddle', { part_num: 'Unknown' })
  const kept = mockPartUpdates(services, [riddle])
  services.mockOperation(PomScansSummary, () => ({ user_scans_summary: [{ scan_id: 'pocket' }] }))
  services.mockOperation(PomPartsSummary, () => {
    const brick = kept.get('riddle')!
    const isUnknown = brick.part_num === 'Unknown'
    const parts = [{ part_num: '3001', user_quantity: 1 }]
    return {
      user_parts_summary: {
        unknown_parts: isUnknown && brick.is_available ? [brick] : [],
        categorized_results: isUnknown ? [] : [{ name: 'Bricks', group: 'Bricks', parts }],
      },
    }
  })
  const parts = new MyPartsBloc(partServices(services) as MyPartsBloc['services'])
  const { browser, unknown } = parts
  browser.groupSelected('Unknown')
  await vi.waitFor(() => expect(unknown.state.shown).toHaveLength(1))

  await unknown.partAvailabilityToggled(unknown.state.shown[0]!)
  await vi.waitFor(() => expect(parts.state.data?.unknown).toEqual([]), 3000)
  expect([browser.state.group, unknown.state.shown.length]).toEqual(['Unknown', 1])

  await unknown.partReplaced(unknown.state.shown[0]!, { ...unknownShape, partNum: '3001' })
  await vi.waitFor(() => expect(browser.state.group).toBe('All'), 3000)
})
