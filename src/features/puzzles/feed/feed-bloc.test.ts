import { beforeEach, expect, it, vi } from 'vitest'
import type { PuzzleItem } from '../../../core/models/puzzle'
import { toPileInfo } from '../../../core/models/user-parts-info'
import { didSolveFirstPuzzlePreference } from '../../../core/settings/first-puzzle'
import { failOffline, testServices } from '../../../core/testing'
import { UserPartsDataBloc } from '../../parts-source'
import { UserPartsData } from '../../parts-source/operations.generated'
import { GetPuzzleOnboarding, GetPuzzlesFeed } from '../operations.generated'
import { PuzzlesFeedBloc } from './feed-bloc'

const card = (id: string, progress = 'not_started') => ({
  puzzle: { id, number: 1, solution: { progress }, buildable: {} },
  puzzle_back: { active_img: `${id}.webp`, inactive_img: `${id}-pale.webp` },
})

let services: ReturnType<typeof testServices> & { userParts: UserPartsDataBloc }
let currentScan: { brick_count: number; is_demo: boolean }
beforeEach(() => {
  const parts = testServices()
  services = { ...parts, userParts: new UserPartsDataBloc(parts) }
  currentScan = { brick_count: 45, is_demo: false }
  services.mockOperation(UserPartsData, () => ({ user_parts_data: { current_scan: currentScan } }))
  services.mockOperation(GetPuzzleOnboarding, () => ({
    puzzle: { onboarding_assets: [{ step_number: 3, step_img_url: 'three.webp' }] },
  }))
  services.mockOperation(GetPuzzlesFeed, () => ({
    rbr_stavlin_puzzles_feed: {
      total_count: 6,
      unsolved_count: 6,
      is_onboarding_completed: false,
      puzzles: [card('duck'), card('sheep')],
      next_page_puzzles: [card('bus')],
    },
  }))
})

async function open() {
  const feed = new PuzzlesFeedBloc(services)
  void services.userParts.load()
  await vi.waitFor(() => expect(['success', 'error']).toContain(feed.state.status))
  return feed
}

it('shows the puzzles for the pile, and unlocks all cards when the first one is solved', async () => {
  const feed = await open()
  expect(feed.state).toMatchObject({
    didSolveFirstPuzzle: false,
    feed: { remainingCount: 4, nextBacks: ['bus.webp'] },
  })
  expect(feed.lessons.cardBacks).toEqual(['duck.webp', 'sheep.webp'])
  await vi.waitFor(() => expect(feed.lessons.pictures).toEqual(['', 'three.webp', '', '', '']))

  const solved = { ...feed.state.feed!.deck[0]!, progress: 'solved', back: {} } as PuzzleItem
  services.events.send('PuzzleProgressChanged', { puzzle: solved })
  expect(feed.state.didSolveFirstPuzzle).toBe(true)
  expect(services.preferences.get(didSolveFirstPuzzlePreference)).toBe(true)
  expect(feed.state.feed!.deck[0]).toMatchObject({
    progress: 'solved',
    back: { activeImageUrl: 'duck.webp' },
  })
})

it.each([
  { name: 'the demo pile', currentScan: { brick_count: 45, is_demo: true } },
  { name: 'no pile', currentScan: { brick_count: 0, is_demo: false } },
])('shows no puzzles for $name', async (parts) => {
  currentScan = parts.currentScan
  const feed = await open()
  expect(feed.state.feed).toMatchObject({ deck: [], totalCount: 0 })
  expect(services.requestsOf(GetPuzzlesFeed)).toEqual([])
  expect(services.preferences.get(didSolveFirstPuzzlePreference)).toBe(false)
})

it('keeps the deck if the next one fails to load, and retries when the server is back', async () => {
  const feed = await open()
  services.mockOperation(GetPuzzlesFeed, failOffline)
  feed.nextDeckRequested()
  await vi.waitFor(() => expect(feed.state.status).toBe('error'))
  expect(feed.state.feed!.deck).toHaveLength(2)
  services.mockOperation(GetPuzzlesFeed, () => ({ rbr_stavlin_puzzles_feed: { puzzles: [card('bus')] } }))
  services.events.send('ConnectionRestored', {})
  await vi.waitFor(() => expect(feed.state.feed!.deck).toMatchObject([{ id: 'bus' }]))
})

it('loads what another phone has solved when the user returns, without showing failures', async () => {
  const feed = await open()
  services.mockOperation(GetPuzzlesFeed, failOffline)
  feed.checkOtherDevices()
  await vi.waitFor(() => expect(services.requestsOf(GetPuzzlesFeed)).toHaveLength(2))
  await new Promise((resolve) => setTimeout(resolve))
  expect(feed.state.status).toBe('success')
  const puzzles = [card('duck', 'solved'), card('sheep')]
  services.mockOperation(GetPuzzlesFeed, () => ({ rbr_stavlin_puzzles_feed: { puzzles } }))
  feed.checkOtherDevices()
  await vi.waitFor(() => expect(feed.state.feed!.deck[0]!.progress).toBe('solved'))
})

it('keeps showing a solved deck until the page requests the next one', async () => {
  const feed = await open()
  services.mockOperation(GetPuzzlesFeed, () => ({ rbr_stavlin_puzzles_feed: { puzzles: [card('bus')] } }))
  for (const { id } of feed.state.feed!.deck)
    services.events.send('PuzzleProgressChanged', { puzzle: { id, progress: 'solved' } as PuzzleItem })
  // The user returns to the app.
  feed.checkOtherDevices()
  await vi.waitFor(() => expect(services.requestsOf(GetPuzzlesFeed)).toHaveLength(2))
  await new Promise((resolve) => setTimeout(resolve))
  expect(feed.state.feed!.deck).toMatchObject([{ id: 'duck' }, { id: 'sheep' }])
  feed.nextDeckRequested()
  await vi.waitFor(() => expect(feed.state.feed!.deck).toMatchObject([{ id: 'bus' }]))
})

it('removes the old deck after a new scan, even if the server is slow', async () => {
  const feed = await open()
  const decks: ((deck: object) => void)[] = []
  services.mockOperation(GetPuzzlesFeed, () => new Promise((resolve) => decks.push(resolve)))
  services.mockOperation(UserPartsData, failOffline)
  const scanDate = new Date()
  const pile = toPileInfo(21, 'new.jpg', { scanDate, isDemo: false })
  services.events.send('PartsChanged', { source: 'single', pile })
  expect(feed.state).toMatchObject({ status: 'loading', feed: null })
  decks[0]!({ rbr_stavlin_puzzles_feed: { puzzles: [card('bus')] } })
  await vi.waitFor(() => expect(feed.state.feed!.deck).toMatchObject([{ id: 'bus' }]))

  // The user corrects the bricks of the same scan. The old deck stays visible while the new one is loading.
  const current_scan = { brick_count: 20, scan_date: scanDate.toISOString() }
  services.mockOperation(UserPartsData, () => ({ user_parts_data: { current_scan } }))
  services.events.send('PartsChanged', {})
  await vi.waitFor(() => expect(decks).toHaveLength(2))
  expect(feed.state).toMatchObject({ status: 'loading', feed: { deck: [{ id: 'bus' }] } })
})

it('loads the deck in the new language if the language changes during the first load', async () => {
  const responses: ((deck: object) => void)[] = []
  services.mockOperation(GetPuzzlesFeed, () => new Promise((resolve) => responses.push(resolve)))
  const feed = new PuzzlesFeedBloc(services)
  void services.userParts.load()
  await vi.waitFor(() => expect(responses).toHaveLength(1))
  services.events.send('LanguageChanged', {})
  await vi.waitFor(() => expect(responses).toHaveLength(2))
  responses[1]!({ rbr_stavlin_puzzles_feed: { puzzles: [card('Ente')] } })
  responses[0]!({ rbr_stavlin_puzzles_feed: { puzzles: [card('duck')] } })
  await vi.waitFor(() => expect(feed.state.feed!.deck).toMatchObject([{ id: 'Ente' }]))
})

it('never shows the deck of the previous user', async () => {
  let respond = (_feed: object) => {}
  services.mockOperation(GetPuzzlesFeed, () => new Promise((resolve) => (respond = resolve)))
  const feed = new PuzzlesFeedBloc(services)
  void services.userParts.load()
  await vi.waitFor(() => expect(services.requestsOf(GetPuzzlesFeed)).toHaveLength(1))
  services.mockOperation(UserPartsData, () => new Promise(() => {}))
  services.events.send('UserChanged', {})
  respond({ rbr_stavlin_puzzles_feed: { puzzles: [card('duck')] } })
  await new Promise((resolve) => setTimeout(resolve))
  expect(feed.state.feed).toBe(null)
})

it.each([
  { action: 'a retry', run: (feed: PuzzlesFeedBloc) => feed.retry() },
  { action: 'a request for the next deck', run: (feed: PuzzlesFeedBloc) => feed.nextDeckRequested() },
  { action: 'a return to the tab', run: (feed: PuzzlesFeedBloc) => feed.checkOtherDevices() },
  { action: 'a change of the language', run: () => services.events.send('LanguageChanged', {}) },
  { action: 'a restored connection', run: () => services.events.send('ConnectionRestored', {}) },
])('keeps loading after $action while the bricks of the user are unknown', async ({ run }) => {
  const feed = await open()
  services.mockOperation(GetPuzzlesFeed, failOffline)
  feed.nextDeckRequested()
  await vi.waitFor(() => expect(feed.state.status).toBe('error'))
  services.mockOperation(UserPartsData, () => new Promise(() => {}))
  services.events.send('UserChanged', {})
  run(feed)
  await new Promise((resolve) => setTimeout(resolve))
  expect(feed.state).toMatchObject({ status: 'loading', feed: null })
})
