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

type FeedVariables = RbrStavlinSnBQueryVariables
type Parts = DeepPartial<UserPartsDataQuery['user_parts_data']>

const waitOneSecond = () => vi.advanceTimersByTimeAsync(1000)
const edge = (id: string) => ({ node: { id, name: id, part_count: 4, user_parts: { user_part_count: 3 } } })

/**
 * Opens a feed with a fake server. `server.ideas` returns the ids of all ideas; each page contains two of
 * them.
 */
async function openFeed({
  stored = {},
  parts = scan,
}: {
  stored?: Record<string, string>
  parts?: Parts
} = {}) {
  const server = {
    parts: async (): Promise<Parts> => parts,
    ideas: async (_variables: FeedVariables): Promise<readonly string[]> => ['a', 'b', 'c'],
    groups: ['cars'] as readonly string[],
    /** If set, all responses come from the cache until this promise resolves. */
    reconnected: undefined as Promise<void> | undefined,
  }
  const services = testServices(stored)
  const { mockOperation, requestsOf, events, storedPreferences, tracked } = services
  mockOperation(UserPartsData, async () => ({ user_parts_data: await server.parts() }))
  mockOperation(GetRbrStavlinFeedFilters, () => ({ rbr_stavlin_feed_filters: groupsOf(server.groups) }))
  mockOperation(RbrStavlinSnB, async (variables, { onStale } = {}) => {
    if (server.reconnected) onStale?.(server.reconnected)
    const ids = await server.ideas(variables)
    const start = Number(variables.cursor)
    const filtering = groupsOf(server.groups)
    const pageInfo = { hasNextPage: start + 2 < ids.length, endCursor: String(start + 2) }
    const edges = ids.slice(start, start + 2).map(edge)
    return { rbr_stavlin_snb: { totalCount: ids.length, pageInfo, filtering, edges } }
  })
  const userParts = new UserPartsDataBloc(services)
  const instructions = [{ idea: { id: 'v', author: { id: 'blocked since' } } }, { idea: { id: 'b' } }]
  const ideaProgress = { unfinishedInstructions: async () => instructions }
  const feed = new IdeasFeedBloc({
    ...services,
    userParts,
    ideaProgress: ideaProgress as never,
  })
  void userParts.load()
  await waitOneSecond()
  const shownIds = () => feed.ideas.state.items.map(({ id }) => id).join('')
  return {
    feed,
    userParts,
    events,
    server,
    requests: () => requestsOf(RbrStavlinSnB),
    storedPreferences,
    tracked,
    shownIds,
  }
}

const groupsOf = (ids: readonly string[]) => ids.map((id) => ({ id, value: id.toUpperCase(), media: null }))
const scan = { current_scan: { brick_count: 9 } }
const sets = { user_sets: { total_brick_count: 9 } }
const summarise = ({ data_source, match_threshold, buildable_size }: FeedVariables) =>
  `${data_source} ${match_threshold} ${buildable_size}`
const filters = (threshold: unknown, size?: unknown) => ({
  ideasFeedSetup: JSON.stringify({ matchThresholdKey: threshold, buildableSizeKey: size }),
})

it.each<[string, Parts, Record<string, string>, string]>([
  [
    'a scan starts with loose matches and ignores saved filters',
    scan,
    filters(1, 'LARGE'),
    'CURRENT 0.8 undefined',
  ],
  ['sets start with the saved filters', sets, filters(0.8, 'MEDIUM'), 'COLLECTION 0.8 MEDIUM'],
  ['sets start without a filter if none is saved', sets, {}, 'COLLECTION 0 undefined'],
  [
    'saved filters that are invalid JSON are ignored',
    sets,
    { ideasFeedSetup: '{"matchThr' },
    'COLLECTION 0 undefined',
  ],
  ['a saved size that no longer exists is ignored', sets, filters(1, 'HUGE'), 'COLLECTION 0 undefined'],
  ['a saved threshold that is not a number is ignored', sets, filters('1'), 'COLLECTION 0 undefined'],
  [
    'a saved exact match is ignored without parts, because it would find nothing',
    {},
    filters(1),
    'undefined 0 undefined',
  ],
])('%s', async (_case, parts, stored, expected) => {
  const { requests } = await openFeed({ stored, parts })
  expect(requests().map(summarise)).toEqual([expected])
})

it('filters the feed, and ignores late responses for an earlier filter', async () => {
  const { feed, server, requests, storedPreferences, shownIds } = await openFeed({ parts: sets })
  server.ideas = async ({ buildable_size, topic_id }) => {
    if (buildable_size === 'SMALL') {
      await new Promise((resolve) => setTimeout(resolve, 600))
      server.groups = ['late']
      return ['s']
    }
    return topic_id ? ['r'] : ['l']
  }
  feed.sizeChosen('SMALL')
  feed.sizeChosen('LARGE')
  expect(shownIds()).toBe('')
  await waitOneSecond()
  expect(shownIds()).toBe('l')
  expect(feed.state.groups.map(({ id }) => id)).toEqual(['cars'])
  expect(JSON.parse(storedPreferences.get('ideasFeedSetup')!)).toEqual({
    matchThresholdKey: 0,
    buildableSizeKey: 'LARGE',
  })

  // Of several quick taps on groups, only the last one sends a request.
  const before = requests().length
  for (const group of ['cars', 'ships', 'robots']) feed.groupTapped(group)
  await waitOneSecond()
  expect(
    requests()
      .slice(before)
      .map(({ topic_id }) => topic_id),
  ).toEqual(['robots'])
  expect(shownIds()).toBe('r')
})

it('shows the closest ideas if a small pile has no match, unless the user has chosen a filter', async () => {
  const { feed, server, events, requests, tracked, shownIds } = await openFeed()
  server.ideas = async ({ match_threshold }) => {
    // The user saves an idea on another page while the feed is loading.
    events.send('IdeaFavoriteChanged', { ideaId: 'x' })
    return match_threshold ? [] : ['near']
  }
  server.parts = async () => ({ current_scan: { brick_count: 9, scan_date: '2026-01-02T10:00:00Z' } })
  events.send('PartsChanged', {})
  await waitOneSecond()
  expect([shownIds(), feed.state.matchFilter]).toEqual(['near', 'everything'])
  expect(
    requests()
      .slice(1)
      .map(({ match_threshold }) => match_threshold),
  ).toEqual([0.8, 0])

  feed.matchFilterChosen('essentialParts')
  await waitOneSecond()
  expect([shownIds(), feed.state.matchFilter]).toEqual(['', 'essentialParts'])
  expect(tracked.at(-1)).toEqual(['show_chosen_match_tapped', { state: 'essentialParts' }])
})

it.each<[string, Parts, string]>([
  ['with a scan', scan, 'CURRENT 1 SMALL'],
  ['without parts, except for the match filter', {}, 'undefined 0 SMALL'],
])('keeps filters that are chosen while the parts are loading, %s', async (_case, parts, expected) => {
  const { feed, events, server, requests } = await openFeed()
  server.parts = () => new Promise((resolve) => setTimeout(() => resolve(parts), 500))
  events.send('UserChanged', {})
  const before = requests().length
  feed.sizeChosen('SMALL')
  feed.matchFilterChosen('allParts')
  await waitOneSecond()
  expect(requests().slice(before).map(summarise)).toEqual([expected])
})

it('does not save filters chosen for a scan, and only the size of a user without parts', async () => {
  const stored = filters(0.8, 'SMALL')
  const withScan = await openFeed({ stored })
  withScan.feed.matchFilterChosen('allParts')
  await waitOneSecond()
  expect(withScan.storedPreferences.get('ideasFeedSetup')).toBe(stored.ideasFeedSetup)

  const withoutParts = await openFeed({ stored, parts: {} })
  withoutParts.feed.sizeChosen('LARGE')
  await waitOneSecond()
  expect(withoutParts.storedPreferences.get('ideasFeedSetup')).toBe(filters(0.8, 'LARGE').ideasFeedSetup)
})

it('shows an error instead of an empty feed, and continues when the server is back', async () => {
  const { feed, userParts, server, events, shownIds, tracked } = await openFeed()
  server.ideas = failOffline
  await feed.ideas.loadMore()
  expect([feed.ideas.state.status, shownIds()]).toEqual(['error', 'ab'])
  expect(tracked).toContainEqual([
    'ideas_feed_error',
    expect.objectContaining({ cursor: '2', filter_id: 'all' }),
  ])
  server.ideas = async () => ['a', 'b', 'c']
  events.send('ConnectionRestored', {})
  await waitOneSecond()
  expect(shownIds()).toBe('abc')

  // Unknown bricks are not the same as no bricks: the new user's feed waits until their bricks have loaded.
  server.parts = failOffline
  events.send('UserChanged', {})
  await waitOneSecond()
  expect([userParts.state.status, feed.state.isReady, shownIds()]).toEqual(['error', false, ''])
})

it('updates the feed when the user saves ideas, blocks users or changes parts elsewhere', async () => {
  const { feed, events, server, requests, shownIds } = await openFeed()
  const groups = () => feed.state.groups.map(({ id }) => id).join()
  server.groups = ['saved', 'cars']
  events.send('IdeaFavoriteChanged', { ideaId: 'b' })
  await waitOneSecond()
  expect([groups(), requests().length]).toEqual(['saved,cars', 1])

  // An idea that is no longer saved stays visible until the user leaves the group of saved ideas.
  server.ideas = async () => ['b']
  feed.groupTapped('saved')
  await waitOneSecond()
  server.groups = ['cars']
  events.send('IdeaFavoriteChanged', { ideaId: 'b' })
  await waitOneSecond()
  expect([shownIds(), groups()]).toEqual(['b', 'saved,cars'])
  // A newly saved idea appears immediately.
  server.ideas = async () => ['x']
  events.send('IdeaFavoriteChanged', { ideaId: 'x' })
  await waitOneSecond()
  expect(shownIds()).toBe('x')
  // Ideas submitted by a blocked user disappear from the saved ones.
  server.ideas = async () => ['y']
  events.send('UserHidden', { userId: 'mira' })
  await waitOneSecond()
  expect(shownIds()).toBe('y')
  server.ideas = async () => ['x']
  events.send('IdeaFavoriteChanged', { ideaId: 'x' })
  await waitOneSecond()

  // The ideas are matched with the scan, so a new set doesn't change them.
  server.ideas = async () => ['c']
  server.parts = async () => ({ current_scan: { brick_count: 9 }, user_sets: { total_brick_count: 5 } })
  events.send('PartsChanged', {})
  await waitOneSecond()
  expect(shownIds()).toBe('x')
  // When the user corrects the scan, the ideas change.
  server.parts = async () => ({ current_scan: { brick_count: 9, last_change: 2 } })
  events.send('PartsChanged', {})
  await waitOneSecond()
  expect(shownIds()).toBe('c')

  // A new scan starts a new feed, even if the feed already showed ideas for a scan.
  server.ideas = async () => ['n']
  server.parts = async () => ({ current_scan: { brick_count: 9, scan_date: '2026-01-02T10:00:00Z' } })
  events.send('PartsChanged', {})
  await waitOneSecond()
  expect([shownIds(), feed.state.groupId]).toEqual(['n', null])
})

it('hides old ideas after a new scan, and shows new ones even if the parts fail to load', async () => {
  const { feed, userParts, events, server, shownIds } = await openFeed()
  server.parts = failOffline
  server.ideas = () => new Promise((resolve) => setTimeout(() => resolve(['n']), 500))
  const pile = toPileInfo(21, 'new.jpg', { scanDate: new Date(), isDemo: false })
  events.send('PartsChanged', { source: 'single', pile })
  expect([userParts.state.data.single.brickCount, shownIds(), feed.ideas.state.status]).toEqual([
    21,
    '',
    'loading',
  ])
  await waitOneSecond()
  expect(shownIds()).toBe('n')
})

it('reports each visit once, after the ideas have loaded', async () => {
  const { feed, tracked } = await openFeed()
  const visits = () => tracked.filter(([name]) => name === 'ideas_feed_shown')
  feed.analytics.tabShown()
  feed.sizeChosen('SMALL')
  await waitOneSecond()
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

it('lists unfinished builds first while offline', async () => {
  const { feed, server, shownIds } = await openFeed()
  let reconnect = () => {}
  server.reconnected = new Promise((resolve) => (reconnect = resolve))
  await feed.ideas.restart()
  expect(shownIds()).toBe('vba')
  expect(feed.ideas.state.items[0]).toMatchObject({ author: null })
  void feed.ideas.loadMore()
  await waitOneSecond()
  expect(shownIds()).toBe('vbac')
  feed.groupTapped('cars')
  await waitOneSecond()
  expect(shownIds()).toBe('ab')

  feed.groupTapped(null)
  await waitOneSecond()
  expect(shownIds()).toBe('vba')
  server.reconnected = undefined
  reconnect()
  await waitOneSecond()
  expect(shownIds()).toBe('abc')
})
