import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { ApiError, type RequestOptions } from '../../../core/api/api'
import { failOffline, testServices } from '../../../core/testing'
import { UserPartsDataBloc } from '../../parts-source'
import { createSavedIdeas } from '../saved-ideas'
import { IdeaPageBloc } from './idea-page-bloc'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const media = { main_image: null }
const part = (part_num: string, quantity: number) => ({
  part_num,
  quantity,
  media,
  category: { name: 'Bricks', group: 'Bricks' },
})
const brick = (part_num: string, is_available = true) => ({ part_num, is_available })
const gone = () => Promise.reject(new ApiError('Gone', 'refused', 'NOT_FOUND'))

type Responses = Record<string, (variables: Record<string, unknown>, options?: RequestOptions) => unknown>

/**
 * Opens the page of a set that needs three bricks of part 3001 and two of part 3003. The user's scan contains
 * one brick of part 3001, their sets contain all five bricks.
 */
async function openPage(overrides: Responses = {}) {
  const saved = { isFavorite: false }
  const responses: Responses = {
    UserPartsData: () => ({
      user_parts_data: { current_scan: { brick_count: 9 }, user_sets: { total_brick_count: 9 } },
    }),
    GetPocketIdea: () => ({
      pom_buildable: {
        __typename: 'POMSet',
        id: 'i1',
        name: 'Tower',
        part_count: 5,
        in_favorite: false,
        media,
        parts: [part('3001', 3), part('3003', 2)],
        set_num: 'T-1',
        user_inventory_count: 2,
      },
    }),
    GetPocketInstructionPage: () => ({ pom_buildable_instruction: { pages: { totalCount: 4 } } }),
    CraftsByBuildable: () => ({ crafts_by_buildable: { totalCount: 0, pageInfo: {}, edges: [] } }),
    GetUserPartsForIdea: ({ data_source }) => ({
      user_buildable_parts: {
        parts:
          data_source === 'CURRENT'
            ? [brick('3001'), brick('3001', false), brick('3003', false)]
            : ['3001', '3001', '3001', '3003', '3003'].map((number) => brick(number)),
      },
    }),
    TogglePomFavorite: () => ({
      toggle_pom_favorite: { in_favorite: (saved.isFavorite = !saved.isFavorite) },
    }),
    UpdatePoMUserSetCount: () => ({ update_pom_user_set_count: { success: true } }),
    ...overrides,
  }
  const api = {
    request: vi.fn(
      async ({ name }: { name: string }, variables: Record<string, unknown>, options?: RequestOptions) =>
        responses[name]!(variables, options),
    ),
  }
  const services = { ...testServices(), api: api as never }
  const { events, tracked } = services
  const receivedEvents: unknown[] = []
  events.on('IdeaFavoriteChanged', ({ ideaId }) => receivedEvents.push(ideaId))
  events.on('PartsChanged', () => receivedEvents.push('parts'))
  const userParts = new UserPartsDataBloc(services)
  const savedIdeas = createSavedIdeas(services.api, events)
  const findPickedBricks = async () => [{ partId: 'taken', partNum: '3001' }]
  const ideaProgress = { findPickedBricks } as never
  const open = () =>
    new IdeaPageBloc(
      { ...services, userParts, savedIdeas, ideaProgress, abuseReports: null as never },
      { id: 'i1', source: 'ideas_feed' },
    )
  const page = open()
  await Promise.all([page.load(), userParts.load()])
  await vi.advanceTimersByTimeAsync(0)
  const requestsOf = (name: string) =>
    api.request.mock.calls.filter((call) => call[0].name === name).map((call) => call[1])
  const isSaved = () => savedIdeas.isOn('i1', false)
  return { page, open, isSaved, userParts, events, responses, receivedEvents, tracked, requestsOf }
}

const partsSummary = ({ page: { parts } }: Awaited<ReturnType<typeof openPage>>) => {
  const { found, missing, ...state } = parts.state
  const count = (list: typeof found) => list.map(({ partNumber, quantity }) => `${quantity} ${partNumber}`)
  return { status: state.status, tab: state.tab, found: count(found), missing: count(missing) }
}

it('compares the idea with the selected parts source, or with another one for this page only', async () => {
  const opened = await openPage()
  const { page, userParts, tracked } = opened
  expect(partsSummary(opened)).toEqual({
    status: 'success',
    tab: 'found',
    found: ['1 3001'],
    missing: ['2 3001', '2 3003'],
  })
  expect(page.state.idea?.userPartCount).toBe(1)
  page.startTapped()
  expect(tracked.map(([name]) => name)).toEqual(['idea_shown', 'start_building_tapped'])
  expect(tracked.at(-1)).toMatchObject([
    'start_building_tapped',
    { state: 'quick_play', part_count_ratio: 0.2, instruction_state: 'unlabelled' },
  ])

  page.parts.tabChosen('missing')
  page.parts.sourceSelected('collection')
  await vi.advanceTimersByTimeAsync(0)
  // Nothing is missing now, so the tab `missing` can't be chosen.
  page.parts.tabChosen('missing')
  expect(partsSummary(opened)).toEqual({
    status: 'success',
    tab: 'found',
    found: ['3 3001', '2 3003'],
    missing: [],
  })
  expect(page.state.idea?.userPartCount).toBe(5)
  expect(userParts.state.selectedSource).toBe('single')
})

it('counts the bricks that the user has taken out of pockets for this idea', async () => {
  const opened = await openPage({
    GetUserPartsForIdea: () => ({
      user_buildable_parts: { parts: [{ part_id: 'taken', ...brick('3001', false) }, brick('3003')] },
    }),
  })
  opened.page.parts.sourceSelected('multiscan')
  await vi.advanceTimersByTimeAsync(0)
  expect(partsSummary(opened)).toMatchObject({ found: ['1 3001', '1 3003'], missing: ['2 3001', '1 3003'] })
})

it('shows a full match after the first comparison', async () => {
  const { page } = await openPage({
    UserPartsData: () => ({ user_parts_data: { user_sets: { total_brick_count: 9 } } }),
  })
  expect(page.state.idea?.userPartCount).toBe(5)
})

it('shows no match for an idea without a list of parts', async () => {
  const design = { __typename: 'POMMoc', id: 'i1', name: 'Mine', part_count: 120, media, parts: [] }
  const { page } = await openPage({ GetPocketIdea: () => ({ pom_buildable: design }) })
  expect(page.parts.state.status).toBe('success')
  expect(page.state.idea).toMatchObject({ partCount: 120, userPartCount: 0 })
})

it('ignores a late response for a source that is no longer selected', async () => {
  const opened = await openPage()
  const { page, responses } = opened
  const respond = responses.GetUserPartsForIdea!
  responses.GetUserPartsForIdea = async (variables) => {
    await new Promise((resolve) => setTimeout(resolve, variables.data_source === 'CURRENT' ? 900 : 100))
    return respond(variables)
  }
  page.parts.sourceSelected('single')
  page.parts.sourceSelected('collection')
  await vi.advanceTimersByTimeAsync(1000)
  expect(partsSummary(opened).missing).toEqual([])
})

it.each(['GetUserPartsForIdea', 'UserPartsData'])(
  'shows an error instead of missing parts if %s fails',
  async (name) => {
    const opened = await openPage({ [name]: failOffline })
    expect(partsSummary(opened)).toMatchObject({ status: 'error', missing: [] })

    opened.responses[name] = (await openPage()).responses[name]!
    opened.page.parts.retry()
    await vi.advanceTimersByTimeAsync(0)
    expect(partsSummary(opened)).toMatchObject({ status: 'success', found: ['1 3001'] })
  },
)

it('counts quick taps on the number of sets, and saves only the final number', async () => {
  const { page, requestsOf, receivedEvents } = await openPage()
  const count = () => page.state.idea?.set?.userCount
  for (let tap = 0; tap < 3; tap++) void page.setCountChanged(count()! + 1)
  expect(count()).toBe(5)
  await vi.advanceTimersByTimeAsync(500)
  expect(requestsOf('UpdatePoMUserSetCount')).toEqual([{ set_num: 'T-1', set_count: 5 }])
  expect(receivedEvents).toEqual(['parts'])

  // When the user leaves, the number is saved immediately.
  void page.setCountChanged(6)
  page.flushSetCount()
  await vi.advanceTimersByTimeAsync(0)
  void page.setCountChanged(7)
  page.close()
  await vi.advanceTimersByTimeAsync(0)
  expect(requestsOf('UpdatePoMUserSetCount').map(({ set_count }) => set_count)).toEqual([5, 6, 7])
})

it('sends the final number of sets when the user leaves while an earlier one is being saved', async () => {
  const { page, requestsOf } = await openPage({ UpdatePoMUserSetCount: () => new Promise(() => {}) })
  for (const count of [3, 4]) {
    void page.setCountChanged(count)
    await vi.advanceTimersByTimeAsync(500)
  }
  expect(requestsOf('UpdatePoMUserSetCount')).toHaveLength(1)
  page.flushSetCount()
  await vi.advanceTimersByTimeAsync(0)
  expect(requestsOf('UpdatePoMUserSetCount').map(({ set_count }) => set_count)).toEqual([3, 4])
})

it('keeps the final number of sets if the response for an earlier one arrives last', async () => {
  const responses: (() => void)[] = []
  const { page } = await openPage({
    UpdatePoMUserSetCount: () =>
      new Promise((resolve) =>
        responses.push(() => resolve({ update_pom_user_set_count: { success: true } })),
      ),
  })
  for (const count of [3, 4]) {
    void page.setCountChanged(count)
    page.flushSetCount()
    await vi.advanceTimersByTimeAsync(0)
  }
  for (const respond of responses.toReversed()) {
    respond()
    await vi.advanceTimersByTimeAsync(0)
  }
  expect(responses).toHaveLength(2)
  expect(page.state.idea?.set?.userCount).toBe(4)
})

it.each(['leaves the app', 'signs out'])(
  'saves only the last number of sets if the user %s while earlier ones are waiting',
  async (action) => {
    const savedCounts: unknown[] = []
    const responses: (() => void)[] = []
    const { page, events } = await openPage({
      UpdatePoMUserSetCount: ({ set_count }) => {
        savedCounts.push(set_count)
        return new Promise((resolve) =>
          responses.push(() => resolve({ update_pom_user_set_count: { success: true } })),
        )
      },
    })
    for (const count of [3, 4]) {
      void page.setCountChanged(count)
      await vi.advanceTimersByTimeAsync(500)
    }
    void page.setCountChanged(5)
    if (action === 'signs out') events.send('SignOutStarted', { waitUntil: () => {} })
    else page.flushSetCount()
    await vi.advanceTimersByTimeAsync(0)
    expect(savedCounts).toEqual([3, 5])
    for (const respond of responses) respond()
    await vi.advanceTimersByTimeAsync(0)
    expect(savedCounts).toEqual([3, 5])
  },
)

it('shows the saved number of sets on another page of the same set, but not over a newer tap', async () => {
  const responses: (() => void)[] = []
  const { page, open } = await openPage({
    UpdatePoMUserSetCount: () =>
      new Promise((resolve) =>
        responses.push(() => resolve({ update_pom_user_set_count: { success: true } })),
      ),
  })
  void page.setCountChanged(5)
  page.close()
  const reopened = open()
  await reopened.load()
  responses[0]!()
  await vi.advanceTimersByTimeAsync(0)
  expect(reopened.state.idea?.set?.userCount).toBe(5)

  const other = open()
  await other.load()
  void other.setCountChanged(7)
  await vi.advanceTimersByTimeAsync(500)
  void reopened.setCountChanged(6)
  responses[1]!()
  await vi.advanceTimersByTimeAsync(0)
  expect(reopened.state.idea?.set?.userCount).toBe(6)
})

it('keeps a saved number of sets when an older response arrives after it', async () => {
  const { page, open, events, responses } = await openPage()
  const response = responses.GetPocketIdea!({})
  let respond = () => {}
  responses.GetPocketIdea = () => new Promise((resolve) => (respond = () => resolve(response)))
  events.send('PartsChanged', { isFromOtherDevice: true })
  void page.setCountChanged(5)
  await vi.advanceTimersByTimeAsync(500)
  respond()
  await vi.advanceTimersByTimeAsync(0)
  expect(page.state.idea?.set?.userCount).toBe(5)

  const reopened = open()
  void reopened.load()
  void page.setCountChanged(6)
  page.close()
  await vi.advanceTimersByTimeAsync(0)
  respond()
  await vi.advanceTimersByTimeAsync(0)
  expect(reopened.state.idea?.set?.userCount).toBe(6)
})

it('shows the number of sets from another phone, but not over a newer tap', async () => {
  const { page, events, responses } = await openPage()
  const { pom_buildable } = responses.GetPocketIdea!({}) as { pom_buildable: object }
  const count = () => page.state.idea?.set?.userCount
  const changeElsewhere = async (user_inventory_count: number) => {
    responses.GetPocketIdea = () => ({ pom_buildable: { ...pom_buildable, user_inventory_count } })
    events.send('PartsChanged', { isFromOtherDevice: true })
    await vi.advanceTimersByTimeAsync(0)
  }
  await changeElsewhere(8)
  expect(count()).toBe(8)
  void page.setCountChanged(9)
  await changeElsewhere(1)
  expect(count()).toBe(9)
})

it('shows the new number of sets after a reconnect if only the response was lost', async () => {
  const { page, events, responses } = await openPage({ UpdatePoMUserSetCount: failOffline })
  const { pom_buildable } = responses.GetPocketIdea!({}) as { pom_buildable: object }
  for (let attempt = 0; attempt < 2; attempt++) {
    const saving = page.setCountChanged(3).catch(({ kind }: ApiError) => kind)
    await vi.advanceTimersByTimeAsync(500)
    expect([await saving, page.state.idea?.set?.userCount]).toEqual(['offline', 2])
  }
  const loadIdea = vi.fn(() => ({ pom_buildable: { ...pom_buildable, user_inventory_count: 3 } }))
  responses.GetPocketIdea = loadIdea
  events.send('ConnectionRestored', {})
  await vi.advanceTimersByTimeAsync(0)
  expect(page.state.idea?.set?.userCount).toBe(3)
  expect(loadIdea).toHaveBeenCalledOnce()
})

it('reverts changes that could not be saved', async () => {
  const { page, isSaved, responses, receivedEvents } = await openPage({
    UpdatePoMUserSetCount: () => ({ update_pom_user_set_count: { success: false } }),
    TogglePomFavorite: failOffline,
  })
  const counted = page.setCountChanged(3).catch(({ kind }: ApiError) => kind)
  const saved = page.saveTapped()
  expect([isSaved(), page.state.idea?.set?.userCount]).toEqual([true, 3])
  await vi.advanceTimersByTimeAsync(500)
  expect(await Promise.all([counted, saved])).toEqual(['refused', false])
  expect([isSaved(), page.state.idea?.set?.userCount]).toEqual([false, 2])
  expect(receivedEvents).toEqual([])

  responses.TogglePomFavorite = () => ({ toggle_pom_favorite: { in_favorite: true } })
  expect(await page.saveTapped()).toBe(true)
  expect(receivedEvents).toEqual(['i1'])
})

it('shows the same saved state when the idea is open on two tabs', async () => {
  const { page, open, isSaved, tracked } = await openPage()
  const other = open()
  await other.load()
  await page.saveTapped()
  expect(isSaved()).toBe(true)
  // The next tap, on the other page, removes the idea from the saved ones again.
  await other.saveTapped()
  expect(isSaved()).toBe(false)
  const states = tracked.filter(([name]) => name === 'favorite_tapped')
  expect(states).toMatchObject([
    ['favorite_tapped', { state_before_tap: 'set_to_favorite' }],
    ['favorite_tapped', { state_before_tap: 'not_set_to_favorite' }],
  ])
})

it('distinguishes a deleted idea from a failed request', async () => {
  const { page } = await openPage({ GetPocketIdea: gone, GetPocketInstructionPage: gone })
  expect(page.state.status).toBe('gone')
  // The idea is deleted while two pages show it. A tap on "Save" reveals this.
  const opened = await openPage({ TogglePomFavorite: gone })
  const other = opened.open()
  await other.load()
  opened.responses.GetPocketIdea = gone
  await opened.page.saveTapped()
  expect(opened.page.state).toMatchObject({ status: 'gone', idea: null })
  // The second page, which shows the same idea, is updated too.
  await vi.advanceTimersByTimeAsync(0)
  expect(other.state.status).toBe('gone')

  const offlinePage = await openPage({ GetPocketIdea: failOffline })
  expect(offlinePage.page.state.status).toBe('error')
  offlinePage.responses.GetPocketIdea = (await openPage()).responses.GetPocketIdea!
  offlinePage.events.send('ConnectionRestored', {})
  await vi.advanceTimersByTimeAsync(0)
  expect(offlinePage.page.state.status).toBe('success')
})

it('shows a cached idea until the server is back, and saves no number of sets derived from it', async () => {
  const idea = (name: string, user_inventory_count: number) => ({
    pom_buildable: { __typename: 'POMSet', id: 'i1', name, media, set_num: 'T-1', user_inventory_count },
  })
  let reconnect = () => {}
  const staleResponses: Responses = {
    GetPocketIdea: (_variables, options) => {
      options?.onStale?.(new Promise((resolve) => (reconnect = resolve)))
      return idea('Old', 0)
    },
  }
  const { page, responses, requestsOf } = await openPage(staleResponses)
  const shown = () => [page.state.status, page.state.idea?.name, page.state.idea?.set?.userCount]
  const addSet = async () => {
    void page.setCountChanged(page.state.idea!.set!.userCount + 1)
    await vi.advanceTimersByTimeAsync(1000)
    return requestsOf('UpdatePoMUserSetCount').at(-1)
  }
  expect(shown()).toEqual(['success', 'Old', 0])
  expect(await addSet()).toBe(undefined)
  // The connection returns only for a moment. The reload therefore gets the cached idea again.
  reconnect()
  await vi.advanceTimersByTimeAsync(0)
  expect(await addSet()).toBe(undefined)

  responses.GetPocketIdea = () => idea('New', 3)
  reconnect()
  await vi.advanceTimersByTimeAsync(0)
  expect(shown()).toEqual(['success', 'New', 3])
  expect(await addSet()).toMatchObject({ set_count: 4 })
})

it('reports each load that is shown exactly once, even after a retry', async () => {
  const { page, events, responses, tracked } = await openPage({ GetPocketIdea: failOffline })
  const reports = () => tracked.filter(([name]) => name === 'idea_shown').length
  const settle = () => vi.advanceTimersByTimeAsync(0)
  expect(reports()).toBe(0)
  const respond = (await openPage()).responses.GetPocketIdea!
  responses.GetPocketIdea = respond
  events.send('ConnectionRestored', {})
  await settle()
  expect(reports()).toBe(1)

  // Of two overlapping loads, only the second one is shown.
  const pendingResponses: (() => void)[] = []
  responses.GetPocketIdea = (variables) =>
    new Promise((resolve) => pendingResponses.push(() => resolve(respond(variables))))
  events.send('LanguageChanged', {})
  events.send('LanguageChanged', {})
  pendingResponses.reverse().forEach((sendResponse) => sendResponse())
  await settle()
  expect([page.state.status, reports()]).toEqual(['success', 2])

  // Background loads log no event. If they fail, the page stays as it is.
  responses.GetPocketIdea = failOffline
  events.send('IdeaHidden', { id: 'i1' })
  await settle()
  expect([page.state.status, page.state.idea?.name, reports()]).toEqual(['success', 'Tower', 2])
})
