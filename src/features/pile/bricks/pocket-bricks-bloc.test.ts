import { expect, it, vi } from 'vitest'
import { toBrick } from '../../../core/models/brick'
import { failOffline, testServices } from '../../../core/testing'
import { wait } from '../../../core/wait'
import { PomScansSummary } from '../../pockets/operations.generated'
import { PocketBricksBloc } from './pocket-bricks-bloc'
import { brick, brickResponse, brickServices, mockBrickUpdates } from './testing'

it('hides the bricks of deleted pockets, and sorts pockets by their new numbers', async () => {
  const services = testServices()
  const pocket = (scan_id: string, scan_number: number) => ({ scan_id, scan_number, total_parts: 1 })
  let pockets = [pocket('red', 1), pocket('blue', 2), pocket('other', 3)]
  services.mockOperation(PomScansSummary, () => ({ user_scans_summary: pockets }))
  const bricks = ['red', 'blue', 'quick play'].map((scanId) => brick(`of ${scanId}`, { scanId }))
  const page = new PocketBricksBloc(
    brickServices(services),
    async () => bricks,
    () => true,
  )
  await page.load()
  const shown = () => [
    page.state.scans.map(({ id, scanNumber }) => `${id} ${scanNumber}`),
    page.state.shownBricks.map(({ partId }) => partId),
  ]
  expect(shown()).toEqual([
    ['red 1', 'blue 2'],
    ['of red', 'of blue'],
  ])

  pockets = [pocket('red', 5), pocket('blue', 2)]
  services.events.send('PartsChanged', {})
  await vi.waitFor(() => expect(shown()[0]).toEqual(['blue 2', 'red 5']))
  pockets = [pocket('blue', 2)]
  services.events.send('PartsChanged', {})
  await vi.waitFor(() => expect(shown()).toEqual([['blue 2'], ['of blue']]))
})

it('includes a pocket that another phone has added, and works while the pockets fail to load', async () => {
  const services = testServices()
  const withScans = brickServices(services)
  services.mockOperation(PomScansSummary, () => ({ user_scans_summary: [{ scan_id: 'red' }] }))
  await withScans.scans.load()
  const bricks = ['red', 'blue'].map((scanId) => brick(`of ${scanId}`, { scanId }))
  const shownBricks = async () => {
    const page = new PocketBricksBloc(
      withScans,
      async () => bricks,
      () => true,
    )
    await page.load()
    return page.state.shownBricks.map(({ partId }) => partId)
  }
  services.mockOperation(PomScansSummary, failOffline)
  expect(await shownBricks()).toEqual(['of red'])
  const pockets = ['red', 'blue'].map((scan_id) => ({ scan_id }))
  services.mockOperation(PomScansSummary, () => ({ user_scans_summary: pockets }))
  expect(await shownBricks()).toEqual(['of red', 'of blue'])
})

it('keeps a change that the user makes while the pockets are loading again', async () => {
  const services = testServices()
  const withScans = brickServices(services)
  const savedBricks = mockBrickUpdates(services, [brickResponse('a')])
  services.mockOperation(PomScansSummary, () => ({ user_scans_summary: [{ scan_id: 'pocket' }] }))
  const page = new PocketBricksBloc(
    withScans,
    async () => [...savedBricks.values()].map(toBrick),
    () => true,
  )
  await page.load()
  services.mockOperation(PomScansSummary, () =>
    wait(20).then(() => ({ user_scans_summary: [{ scan_id: 'pocket' }] })),
  )
  const loading = page.load()
  await page.brickAvailabilityToggled(page.state.shownBricks[0]!)
  await loading
  expect(page.pile.state.bricks).toMatchObject([{ isAvailable: false }])
})
