import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { failOffline, testServices } from '../../../core/testing'
import { GetCatalogThemesFast, GetIdeasSearchCursorPockets } from './operations.generated'
import { IdeasSearchBloc } from './search-bloc'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/** Opens a search with a fake server that finds one idea, named like the query. */
function openSearch(setsOnly = false) {
  const server = { delayMs: 0, beforeResponse: async () => {} }
  const services = testServices()
  services.mockOperation(GetCatalogThemesFast, () => ({
    themes: [
      { id: 't1', name: 'City', media: { main_image: { url: 'city.webp' } } },
      { id: 't2', name: 'Without a picture', media: null },
    ],
  }))
  const requests: string[] = []
  services.mockOperation(GetIdeasSearchCursorPockets, async ({ query, setsOnly: inSets }) => {
    await server.beforeResponse()
    requests.push(`${query}${inSets ? ' in sets' : ''}`)
    await new Promise((resolve) => setTimeout(resolve, server.delayMs))
    const edges = [{ id: query, name: query }]
    return { pom_set_search_cursor: { totalCount: 1, pageInfo: { hasNextPage: false }, edges } }
  })
  const search = new IdeasSearchBloc(services, setsOnly)
  const foundNames = () => search.results.state.items.map(({ name }) => name).join()
  return { search, server, requests, foundNames, events: services.events, tracked: services.tracked }
}

it('searches once typing has paused, and shows only the results for the latest text', async () => {
  const { search, server, requests, foundNames } = openSearch()
  for (const text of ['d', 'du', 'duck']) search.queryChanged(text)
  await vi.advanceTimersByTimeAsync(499)
  expect([requests, search.results.state.status]).toEqual([[], 'loading'])

  server.delayMs = 3000
  await vi.advanceTimersByTimeAsync(1)
  server.delayMs = 0
  search.queryChanged('boat')
  await vi.advanceTimersByTimeAsync(600)
  expect(foundNames()).toBe('boat')
  await vi.advanceTimersByTimeAsync(3000)
  expect([requests, foundNames()]).toEqual([['duck', 'boat'], 'boat'])

  // Blanks alone start no search.
  search.queryChanged('  ')
  await vi.advanceTimersByTimeAsync(1000)
  expect([requests.length, foundNames(), search.results.state.status]).toEqual([2, '', 'initial'])
})

it('reports results as viewed after five seconds, unless the text has changed or the page was closed', async () => {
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

it('finds only official sets when adding sets, and retries a failed search when the server is back', async () => {
  const { search, server, events, requests, foundNames } = openSearch(true)
  await vi.advanceTimersByTimeAsync(0)
  expect(search.themes?.state.data).toEqual([{ id: 't1', name: 'City', logoUrl: '', imageUrl: 'city.webp' }])

  server.beforeResponse = failOffline
  search.queryChanged('duck')
  await vi.advanceTimersByTimeAsync(500)
  expect(search.results.state.status).toBe('error')
  server.beforeResponse = async () => {}
  events.send('ConnectionRestored', {})
  await vi.advanceTimersByTimeAsync(0)
  expect([requests, foundNames()]).toEqual([['duck in sets'], 'duck'])
})
