import { expect, it, vi } from 'vitest'
import { unknownShape } from '../../../core/models/part-shape'
import { failOffline, testServices } from '../../../core/testing'
import { PomPartsSummary, PomSearchParts } from '../../catalogue/operations.generated'
import { PomScansSummary } from '../../pockets/operations.generated'
import { brickResponse, mockBrickUpdates, brickServices } from '../bricks/testing'
import { MyPartsBloc } from './my-parts-bloc'

it('opens the group of a missing part, without a category that the user has no parts of', async () => {
  const services = testServices()
  services.mockOperation(PomPartsSummary, () => ({
    user_parts_summary: {
      categorized_results: ['Bricks', 'Arches'].map((name) => ({
        name,
        group: 'Bricks',
        parts: [{ part_num: name }],
      })),
    },
  }))
  const open = async (category: string, group = 'Bricks') => {
    const myParts = new MyPartsBloc(brickServices(services) as MyPartsBloc['services'], { group, category })
    myParts.browser.textChanged('2 x 4')
    await vi.waitFor(() => expect(myParts.state.status).toBe('success'))
    return myParts.browser.state
  }
  expect(await open('Arches')).toMatchObject({ group: 'Bricks', category: 'Arches' })
  // The user has no slopes. If that category were selected, the first press of Back would only deselect it,
  // without any visible effect.
  expect(await open('Slopes')).toMatchObject({ group: 'Bricks', category: '' })
  // What the user types while the parts are loading stays.
  expect(await open('Gears', 'Technic')).toMatchObject({ group: 'All', category: '', query: '2 x 4' })
})

it('updates the counts in search results after bricks were removed, as soon as the server is reachable', async () => {
  const services = testServices()
  services.mockOperation(PomScansSummary, failOffline)
  const goOnline = (userQuantity: number) => {
    const brick = { part_num: '3001', user_quantity: userQuantity }
    services.mockOperation(PomSearchParts, () => ({ part_search: { edges: [brick] } }))
    services.mockOperation(PomPartsSummary, () => ({
      user_parts_summary: { categorized_results: [{ name: 'Bricks', group: 'Bricks', parts: [brick] }] },
    }))
  }
  goOnline(4)
  const parts = new MyPartsBloc(brickServices(services) as MyPartsBloc['services'])
  await vi.waitFor(() => expect(parts.state.status).toBe('success'))
  parts.browser.textChanged('3001')
  await parts.browser.searchRequested()

  services.mockOperation(PomSearchParts, failOffline)
  services.mockOperation(PomPartsSummary, failOffline)
  services.events.send('PartsChanged', {})
  await vi.waitFor(() => expect(parts.state.status).toBe('error'))
  expect(parts.browser.state).toMatchObject({ searchStatus: 'success', results: [{ userQuantity: 4 }] })

  goOnline(2)
  services.events.send('ConnectionRestored', {})
  await vi.waitFor(() => expect(parts.browser.state.results).toMatchObject([{ userQuantity: 2 }]))
})

it('the last unknown brick stays visible after its removal, so that it can be restored or named', async () => {
  const services = testServices()
  const unknownBrick = brickResponse('brick', { part_num: 'Unknown' })
  const savedBricks = mockBrickUpdates(services, [unknownBrick])
  services.mockOperation(PomScansSummary, () => ({ user_scans_summary: [{ scan_id: 'pocket' }] }))
  services.mockOperation(PomPartsSummary, () => {
    const brick = savedBricks.get('brick')!
    const isUnknown = brick.part_num === 'Unknown'
    const parts = [{ part_num: '3001', user_quantity: 1 }]
    return {
      user_parts_summary: {
        unknown_parts: isUnknown && brick.is_available ? [brick] : [],
        categorized_results: isUnknown ? [] : [{ name: 'Bricks', group: 'Bricks', parts }],
      },
    }
  })
  const parts = new MyPartsBloc(brickServices(services) as MyPartsBloc['services'])
  const { browser, unknown } = parts
  browser.groupSelected('Unknown')
  await vi.waitFor(() => expect(unknown.state.shownBricks).toHaveLength(1))

  await unknown.brickAvailabilityToggled(unknown.state.shownBricks[0]!)
  await vi.waitFor(() => expect(parts.state.data?.unknown).toEqual([]), 3000)
  expect([browser.state.group, unknown.state.shownBricks.length]).toEqual(['Unknown', 1])

  await unknown.brickReplaced(unknown.state.shownBricks[0]!, { ...unknownShape, partNum: '3001' })
  await vi.waitFor(() => expect(browser.state.group).toBe('All'), 3000)

  savedBricks.set('brick', unknownBrick)
  browser.groupSelected('Unknown')
  await vi.waitFor(() => expect(unknown.state.shownBricks).toHaveLength(1))
  savedBricks.set('brick', { ...unknownBrick, is_available: false })
  services.events.send('PartsChanged', {})
  await vi.waitFor(() => expect(browser.state.group, 'removed on the page of its pocket').toBe('All'))
})
