import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { RbrStavlinSnBQueryVariables, UserPartsDataQuery } from '../../../core/api/types.generated'
import { toPileInfo } from '../../../core/models/user-parts-info'
import { failOffline, type DeepPartial, testServices } from '../../../core/testing'
import { UserPartsDataBloc } from '../../parts-source'
import { UserPartsData } from '../../parts-source/operations.generated'
import { GetRbrStavlinFeedFilters, RbrStavlinSnB } from '../operations.generated'
import { IdeasFeedBloc } from './feed-bloc'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

type Ask = RbrStavlinSnBQueryVariables
type Parts = DeepPartial<UserPartsDataQuery['user_parts_data']>

const settle = () => vi.advanceTimersByTimeAsync(1000)
const edge = (id: string) => ({ node: { id, name: id, part_count: 4, user_parts: { user_part_count: 3 } } })

/** Each question for ideas is answered with the ids that `ideas` gives for it, two a page. */
async function openFeed({
  stored = {},
  parts = scan,
}: {
  stored?: Record<string, string>
  parts?: Parts
} = {}) {
  const server = {
    parts: async (): Promise<Parts> => parts,
    ideas: async (_ask: Ask): Promise<readonly string[]> => ['a', 'b', 'c'],
    groups: ['cars'] as readonly string[],
    /** It is away, and all answers are those that it gave before. */
    isBack: undefined as Promise<void> | undefined,
  }
  const services = testServices(stored)
  const { mockOperation, requestsOf, events, kept, tracked } = services
  mockOperation(UserPartsData, async () => ({ user_parts_data: await server.parts() }))
  mockOperation(GetRbrStavlinFeedFilters, () => ({ rbr_stavlin_feed_filters: groupsOf(server.groups) }))
  mockOperation(RbrStavlinSnB, async (ask, { onStale } = {}) => {
    if (server.isBack) onStale?.(server.isBack)
    const ids = await server.ideas(ask)
    const start = Number(ask.cursor)
    const filtering = groupsOf(server.groups)
    const pageInfo = { hasNextPage: start + 2 < ids.length, endCursor: String(start + 2) }
    const edges = ids.slice(start, start + 2).map(edge)
    return { rbr_stavlin_snb: { totalCount: ids.length, pageInfo, filtering, edges } }
  })
  const userParts = new UserPartsDataBloc(services)
  const builds = [{ idea: { id: 'v', author: { id: 'blocked since' } } }, { idea: { id: 'b' } }]
  const ideaProgress = { unfinishedInstructions: async () => builds }
  const feed = new IdeasFeedBloc({
    ...services,
    userParts,
    ideaProgress: ideaProgress as never,
  })
  void userParts.load()
  await settle()
  const shown = () => feed.ideas.state.items.map(({ id }) => id).join('')
  return { feed, userParts, events, server, asked: () => requestsOf(RbrStavlinSnB), kept, tracked, shown }
}

const groupsOf = (ids: readonly string[]) => ids.map((id) => ({ id, value: id.toUpperCase(), media: null }))
const scan = { current_scan: { brick_count: 9 } }
const sets = { user_sets: { total_brick_count: 9 } }
const filters = (threshold: unknown, size?: unknown) => ({
  ideasFeedSetup: JSON.stringify({ matchThresholdKey: threshold, buildableSizeKey: size }),
})

it.each<[string, Parts, Record<string, string>, string]>([
  ['a scan begins with loose matches, whatever is kept', scan, filters(1, 'LARGE'), 'CURRENT 0.8 undefined'],
  ['sets come with what was kept for them', sets, filters(0.8, 'MEDIUM'), 'COLLECTION 0.8 MEDIUM'],
  ['nothing kept', sets, {}, 'COLLECTION 0 undefined'],
  ['filters that are no JSON', sets, { ideasFeedSetup: '{"matchThr' }, 'COLLECTION 0 undefined'],
  ['a size that no longer exists', sets, filters(1, 'HUGE'), 'COLLECTION 0 undefined'],
  ['a threshold that is none', sets, filters('1'), 'COLLECTION 0 undefined'],
  ['without parts an exact match would find nothing', {}, filters(1), 'undefined 0 undefined'],
])('%s', async (_case, parts, stored, expected) => {
  const { asked } = await openFeed({ stored, parts })
  const questions = asked().map((ask) => `${ask.data_source} ${ask.match_threshold} ${ask.buildable_size}`)
  expect(questions).toEqual([expected])
})

it('narrows the feed, and lets no late answer change a newer choice', async () => {
  const { feed, server, asked, kept, shown } = await openFeed({ parts: sets })
  server.ideas = async ({ buildable_size, topic_id }) => {
    if (buildable_size === 'SMALL') {
      await new Promise((done) => setTimeout(done, 600))
      server.groups = ['late']
      return ['s']
    }
    return topic_id ? ['r'] : ['l']
  }
  feed.sizeChosen('SMALL')
  feed.sizeChosen('LARGE')
  expect(shown()).toBe('')
  await settle()
  expect(shown()).toBe('l')
  expect(feed.state.groups.map(({ id }) => id)).toEqual(['cars'])
  expect(JSON.parse(kept.get('ideasFeedSetup')!)).toEqual({ matchThresholdKey: 0, buildableSizeKey: 'LARGE' })

  // Of quick taps from group to group only the last one asks.
  const before = asked().length
  for (const group of ['cars', 'ships', 'robots']) feed.groupTapped(group)
  await settle()
  expect(
    asked()
      .slice(before)
      .map(({ topic_id }) => topic_id),
  ).toEqual(['robots'])
  expect(shown()).toBe('r')
})

it('shows the nearest ideas for a pile that is too small for any, but not instead of a filter', async () => {
  const { feed, server, events, asked, tracked, shown } = await openFeed()
  server.ideas = async ({ match_threshold }) => (match_threshold ? [] : ['near'])
  server.parts = async () => ({ current_scan: { brick_count: 9, scan_date: '2026-01-02T10:00:00Z' } })
  events.send('PartsChanged', {})
  await settle()
  expect([shown(), feed.state.matchFilter]).toEqual(['near', 'everything'])
  expect(
    asked()
      .slice(1)
      .map(({ match_threshold }) => match_threshold),
  ).toEqual([0.8, 0])

  feed.matchFilterChosen('essentialParts')
  await settle()
  expect([shown(), feed.state.matchFilter]).toEqual(['', 'essentialParts'])
  expect(tracked.at(-1)).toEqual(['show_chosen_match_tapped', { state: 'essentialParts' }])
})

it('keeps for sets only the filters that were chosen for them', async () => {
  const stored = filters(0.8, 'SMALL')
  const scan = await openFeed({ stored })
  scan.feed.matchFilterChosen('allParts')
  await settle()
  expect(scan.kept.get('ideasFeedSetup')).toBe(stored.ideasFeedSetup)

  const nothing = await openFeed({ stored, parts: {} })
  nothing.feed.sizeChosen('LARGE')
  await settle()
  expect(nothing.kept.get('ideasFeedSetup')).toBe(filters(0.8, 'LARGE').ideasFeedSetup)
})

it('says that it failed instead of that there is nothing, and goes on when the server is back', async () => {
  const { feed, userParts, server, events, shown, tracked } = await openFeed()
  server.ideas = failOffline
  await feed.ideas.loadMore()
  expect([feed.ideas.state.status, shown()]).toEqual(['error', 'ab'])
  expect(tracked).toContainEqual([
    'ideas_feed_error',
    expect.objectContaining({ cursor: '2', filter_id: 'all' }),
  ])
  server.ideas = async () => ['a', 'b', 'c']
  events.send('ConnectionRestored', {})
  await settle()
  expect(shown()).toBe('abc')

  // Unknown parts are not missing parts: another user's feed waits for them.
  server.parts = failOffline
  events.send('UserChanged', {})
  await settle()
  expect([userParts.state.status, feed.state.isReady, shown()]).toEqual(['error', false, ''])
})

it('moves with what the user does elsewhere', async () => {
  const { feed, events, server, asked, shown } = await openFeed()
  const groups = () => feed.state.groups.map(({ id }) => id).join()
  server.groups = ['saved', 'cars']
  events.send('IdeaFavoriteChanged', { ideaId: 'b' })
  await settle()
  expect([groups(), asked().length]).toEqual(['saved,cars', 1])

  // An idea that is taken off the saved ones stays until the user leaves them; a new one joins them.
  server.ideas = async () => ['b']
  feed.groupTapped('saved')
  await settle()
  server.groups = ['cars']
  events.send('IdeaFavoriteChanged', { ideaId: 'b' })
  await settle()
  expect([shown(), groups()]).toEqual(['b', 'saved,cars'])
  server.ideas = async () => ['x']
  events.send('IdeaFavoriteChanged', { ideaId: 'x' })
  await settle()
  expect(shown()).toBe('x')
  // Whoever is blocked takes along what they had sent in.
  server.ideas = async () => ['y']
  events.send('UserHidden', { userId: 'mira' })
  await settle()
  expect(shown()).toBe('y')
  server.ideas = async () => ['x']
  events.send('IdeaFavoriteChanged', { ideaId: 'x' })
  await settle()

  // Corrected parts match other ideas; more sets change nothing for a scan.
  server.ideas = async () => ['c']
  server.parts = async () => ({ current_scan: { brick_count: 9 }, user_sets: { total_brick_count: 5 } })
  events.send('PartsChanged', {})
  await settle()
  expect(shown()).toBe('x')
  server.parts = async () => ({ current_scan: { brick_count: 9, last_change: 2 } })
  events.send('PartsChanged', {})
  await settle()
  expect(shown()).toBe('c')

  // Another scan is another feed, also when it was a scan before.
  server.ideas = async () => ['n']
  server.parts = async () => ({ current_scan: { brick_count: 9, scan_date: '2026-01-02T10:00:00Z' } })
  events.send('PartsChanged', {})
  await settle()
  expect([shown(), feed.state.groupId]).toEqual(['n', null])
})

it('shows the ideas of a new scan at once, and before that none, whatever else the server is slow with', async () => {
  const { feed, userParts, events, server, shown } = await openFeed()
  server.parts = failOffline
  server.ideas = () => new Promise((resolve) => setTimeout(() => resolve(['n']), 500))
  const pile = toPileInfo(21, 'new.jpg', { scanDate: new Date(), isDemo: false })
  events.send('PartsChanged', { source: 'single', pile })
  expect([userParts.state.data.single.brickCount, shown(), feed.ideas.state.status]).toEqual([
    21,
    '',
    'loading',
  ])
  await settle()
  expect(shown()).toBe('n')
})

it('reports each visit once, with ideas that are there', async () => {
  const { feed, tracked } = await openFeed()
  const visits = () => tracked.filter(([name]) => name === 'ideas_feed_shown')
  feed.analytics.tabShown()
  feed.sizeChosen('SMALL')
  await settle()
  expect(visits()).toEqual([
    [
      'ideas_feed_shown',
      {
        ideas_count: 3,
        state: 'quick_play',
        current_filters: 'All, essentialParts',
        parts_count: 9,
        group_name: 'All',
      },
    ],
  ])
  feed.analytics.tabShown()
  expect(visits()[1]).toMatchObject(['ideas_feed_shown', { current_filters: 'SMALL' }])
})

it('begins with what is being built while the server is away', async () => {
  const { feed, server, shown } = await openFeed()
  let back = () => {}
  server.isBack = new Promise((resolve) => (back = resolve))
  await feed.ideas.restart()
  expect(shown()).toBe('vba')
  expect(feed.ideas.state.items[0]).toMatchObject({ author: null })
  void feed.ideas.loadMore()
  await settle()
  expect(shown()).toBe('vbac')
  feed.groupTapped('cars')
  await settle()
  expect(shown()).toBe('ab')

  feed.groupTapped(null)
  await settle()
  expect(shown()).toBe('vba')
  server.isBack = undefined
  back()
  await settle()
  expect(shown()).toBe('abc')
})
