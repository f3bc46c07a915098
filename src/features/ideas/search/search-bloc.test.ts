import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { AnalyticsService } from '../../../core/analytics/analytics'
import { ApiError } from '../../../core/api/api'
import { AppEventBus } from '../../../core/events'
import { IdeasSearchBloc } from './search-bloc'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const offline = () => Promise.reject(new ApiError('Away', 'offline'))

/** Finds one idea, named like the question. */
function openSearch(setsOnly = false) {
  const server = { delay: 0, answer: async () => {} }
  const asked: string[] = []
  const request = async ({ name }: { name: string }, variables: { query: string; setsOnly: boolean }) => {
    await server.answer()
    if (name === 'GetCatalogThemesFast')
      return {
        themes: [
          { id: 't1', name: 'City', media: { main_image: { url: 'city.webp' } } },
          { id: 't2', name: 'Without a picture', media: null },
        ],
      }
    asked.push(`${variables.query}${variables.setsOnly ? ' in sets' : ''}`)
    await new Promise((done) => setTimeout(done, server.delay))
    const edges = [{ id: variables.query, name: variables.query }]
    return { pom_set_search_cursor: { totalCount: 1, pageInfo: { hasNextPage: false }, edges } }
  }
  const tracked: [string, object][] = []
  const analytics = new AnalyticsService({
    track: (name, properties) => void tracked.push([name, properties]),
    setUserProperties() {},
    setUser() {},
  })
  const events = new AppEventBus()
  const search = new IdeasSearchBloc({ api: { request } as never, events, analytics }, setsOnly)
  const found = () => search.results.state.items.map(({ name }) => name).join()
  return { search, server, events, asked, tracked, found }
}

it('asks once typing has paused, and shows the answer to the newest text only', async () => {
  const { search, server, asked, found } = openSearch()
  for (const text of ['d', 'du', 'duck']) search.queryChanged(text)
  await vi.advanceTimersByTimeAsync(499)
  expect([asked, search.results.state.status]).toEqual([[], 'loading'])

  server.delay = 3000
  await vi.advanceTimersByTimeAsync(1)
  server.delay = 0
  search.queryChanged('boat')
  await vi.advanceTimersByTimeAsync(600)
  expect(found()).toBe('boat')
  await vi.advanceTimersByTimeAsync(3000)
  expect([asked, found()]).toEqual([['duck', 'boat'], 'boat'])

  // Spaces alone are no question.
  search.queryChanged('  ')
  await vi.advanceTimersByTimeAsync(1000)
  expect([asked.length, found(), search.results.state.status]).toEqual([2, '', 'initial'])
})

it('counts results as seen after five seconds, unless another text was typed or the page was left', async () => {
  const { search, tracked } = openSearch()
  search.queryChanged('duck')
  await vi.advanceTimersByTimeAsync(5000)
  search.queryChanged('boat')
  await vi.advanceTimersByTimeAsync(5600)
  expect(tracked).toEqual([['ideas_search_result_shown', { input: 'boat', ideas_count: 1 }]])
  search.queryChanged('tree')
  await vi.advanceTimersByTimeAsync(1000)
  search.close()
  await vi.advanceTimersByTimeAsync(9000)
  expect(tracked.length).toBe(1)
})

it('finds sets alone for those who add some, and tries again what failed', async () => {
  const { search, server, events, asked, found } = openSearch(true)
  await vi.advanceTimersByTimeAsync(0)
  expect(search.state.themes).toEqual([{ id: 't1', name: 'City', logoUrl: '', imageUrl: 'city.webp' }])

  server.answer = offline
  search.queryChanged('duck')
  await vi.advanceTimersByTimeAsync(500)
  expect(search.results.state.status).toBe('error')
  server.answer = async () => {}
  events.send('ConnectionRestored', {})
  await vi.advanceTimersByTimeAsync(0)
  expect([asked, found()]).toEqual([['duck in sets'], 'duck'])
})
