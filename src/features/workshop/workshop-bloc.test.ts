import { expect, it, vi } from 'vitest'
import { failOffline, testServices } from '../../core/testing'
import { GetLeaderBoard } from '../community/leaderboard/operations.generated'
import { UserPartsDataBloc } from '../parts-source'
import { UserPartsData } from '../parts-source/operations.generated'
import { CountFinishableIdeas } from './operations.generated'
import { nextMode, tipFor } from './tips'
import { WorkshopBloc } from './workshop-bloc'

/** Opens the workshop with this number of bricks in the scan, in sets and in pockets. */
async function openWorkshop(scan: number, sets = 0, pockets = 0, pocketCount = 1) {
  const services = testServices()
  services.mockOperation(UserPartsData, () => ({
    user_parts_data: {
      current_scan: { brick_count: scan },
      user_sets: { total_brick_count: sets, total_set_count: sets ? 1 : 0 },
      multiscan: { total_brick_count: pockets, total_scan_count: pockets ? pocketCount : 0 },
    },
  }))
  services.mockOperation(CountFinishableIdeas, () => ({ rbr_stavlin_snb: { totalCount: 0 } }))
  const userParts = new UserPartsDataBloc(services)
  await userParts.load()
  const screen = { isVisible: true }
  const workshop = new WorkshopBloc({ ...services, userParts }, () => screen.isVisible)
  return { workshop, userParts, services, screen, tracked: services.tracked }
}

it('reports the visible mode when the user opens the tab or changes the mode', async () => {
  const { workshop, userParts, tracked } = await openWorkshop(40, 90)
  workshop.shown()
  userParts.workshopModeChanged('collection')
  // This user hasn't seen the introduction to pockets yet.
  userParts.workshopModeChanged('multiscan')
  expect(workshop.state).toMatchObject({ mode: 'multiscan', showsPromo: true })
  workshop.introTapped('pockets_promo')
  expect(workshop.state.showsPromo).toBe(false)
  workshop.shown()
  expect(tracked).toEqual([
    ['quick_play_workshop_shown', { state: 'with_scan', parts_count: 40 }],
    ['set_workshop_shown', { state: 'with_sets', parts_count: 90, sets_count: 1 }],
    ['pockets_workshop_shown', { state: 'pockets_promo', parts_count: 0, pockets_count: 0 }],
    ['how_pockets_works_tapped', { source: 'pockets_promo' }],
    ['pockets_workshop_shown', { state: 'empty', parts_count: 0, pockets_count: 0 }],
  ])
})

it('reports a visit only once the workshop is visible, not during the first run or on another tab', async () => {
  const { workshop, userParts, screen, tracked } = await openWorkshop(40, 90)
  screen.isVisible = false
  workshop.shown()
  userParts.workshopModeChanged('collection')
  expect(tracked).toEqual([])
  screen.isVisible = true
  workshop.shown()
  expect(tracked.map(([name]) => name)).toEqual(['set_workshop_shown'])
})

it('opens the ideas for the parts of the visible mode', async () => {
  const { workshop, userParts } = await openWorkshop(40, 90)
  workshop.ideasTapped('collection')
  expect(userParts.state.selectedSource).toBe('collection')
  await vi.waitFor(() => expect(userParts.state.status).toBe('success'))
})

it('shows collectors their rank if they have one', async () => {
  const { workshop, userParts, services } = await openWorkshop(0, 0, 40)
  services.mockOperation(GetLeaderBoard, failOffline)
  userParts.workshopModeChanged('multiscan')
  await vi.waitFor(() => expect(services.requestsOf(GetLeaderBoard).length).toBe(1))
  expect(workshop.state.rank).toBe(null)
  services.mockOperation(GetLeaderBoard, () => ({
    scan_leaderboard: {
      neighbors: [
        { rank: 11, current_part_count: 90, user: {} },
        { rank: 12, current_part_count: 40, user: { is_current_user: true } },
      ],
    },
  }))
  workshop.shown()
  await vi.waitFor(() => expect(workshop.state.rank).toBe(12))
})

it('promises a build only while the pile contains all bricks of an idea', async () => {
  const { workshop, services } = await openWorkshop(40)
  const mockFullMatches = (totalCount: number) =>
    services.mockOperation(CountFinishableIdeas, () => ({ rbr_stavlin_snb: { totalCount } }))
  mockFullMatches(2)
  workshop.shown()
  await vi.waitFor(() => expect(workshop.state.hasFullMatch).toBe(true))
  mockFullMatches(0)
  services.events.send('PartsChanged', {})
  await vi.waitFor(() => expect(workshop.state.hasFullMatch).toBe(false))
  services.events.send('UserChanged', {})
  expect(workshop.state.hasFullMatch, 'after the user has changed').toBeNull()
})

it.each([
  // Given: bricks in the scan, in sets and in pockets, and the number of pockets. Expected: the suggested
  // mode and the tip on the pages for quick play, sets and pockets.
  [[40], 'collection ideas, null null, null null'],
  [[9], 'collection null, null null, null null'],
  [[40, 90], 'null ideas, multiscan null, null null'],
  [[40, 90, 120, 2], 'null ideas, null ideas, null null'],
  [[0, 0, 300, 2], 'null null, null null, null leaderboard'],
  [[40, 90, 120, 3], 'null ideas, null ideas, null ideas'],
  [[40, 90, 500, 1], 'null ideas, null ideas, null ideas'],
  [[0, 0, 300, 3], 'null null, null null, null null'],
] as const)('with %j bricks it shows %s', async (bricks, expected) => {
  const { userParts } = await openWorkshop(...(bricks as unknown as [number]))
  const { data } = userParts.state
  const summaries = (['single', 'collection', 'multiscan'] as const).map(
    (mode) => `${nextMode(mode, data)} ${tipFor(mode, data)}`,
  )
  expect(summaries.join(', ')).toBe(expected)
})
