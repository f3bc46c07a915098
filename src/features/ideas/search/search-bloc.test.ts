import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { failOffline, testServices } from '../../../core/testing'
import { GetCatalogThemesFast, GetIdeasSearchCursorPockets } from './operations.generated'
import { IdeasSearchBloc } from './search-bloc'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/** Finds one idea, named like the question. */
function openSearch(setsOnly = false) {
  const server = { delay: 0, answer: async () => {} }
  const services = testServices()
  services.mockOperation(GetCatalogThemesFast, () => ({
    themes: [
      { id: 't1', name: 'City', media: { main_image: { url: 'city.webp' } } },
      { id: 't2', name: 'Without a picture', media: null },
    ],
  }))
  const asked: string[] = []
  services.mockOperation(GetIdeasSearchCursorPockets, async ({ query, setsOnly: inSets }) => {
    await server.answer()
    asked.push(`${query}${inSets ? ' in sets' : ''}`)
    await new Promise((done) => setTimeout(done, server.delay))
    const edges = [{ id: query, name: query }]
    return { pom_set_search_cursor: { totalCount: 1, pageInfo: { hasNextPage: false }, edges } }
  })
  const search = new IdeasSearchBloc(services, setsOnly)
  const found = () => search.results.state.items.map(({ name }) => name).join()
  return { search, server, asked, found, events: services.events, tracked: services.tracked }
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
  expect(search.themes?.state.data).toEqual([{ id: 't1', name: 'City', logoUrl: '', imageUrl: 'city.webp' }])

  server.answer = failOffline
  search.queryChanged('duck')
  await vi.advanceTimersByTimeAsync(500)
  expect(search.results.state.status).toBe('error')
  server.answer = async () => {}
  events.send('ConnectionRestored', {})
  await vi.advanceTimersByTimeAsync(0)
  expect([asked, found()]).toEqual([['duck in sets'], 'duck'])
})
