import { expect, test, vi } from 'vitest'
import { ApiError } from './api/api'
import { AppEventBus } from './events'
import { PagedListBloc, type ListPage } from './paged-list-bloc'

/** A list whose requests stay pending until the test responds to them. */
function openList() {
  const requests: {
    key: string
    respond: (page: Partial<ListPage<string>>) => Promise<void>
    fail: () => Promise<void>
  }[] = []
  const load = (key: string) =>
    new Promise<ListPage<string>>((resolve, reject) => {
      const settled = () => new Promise<void>((done) => setTimeout(done))
      requests.push({
        key,
        respond: (page) => {
          resolve({ items: [], totalCount: 9, hasNextPage: true, nextPageKey: `after ${key}`, ...page })
          return settled()
        },
        fail: () => {
          reject(new ApiError('Offline', 'offline'))
          return settled()
        },
      })
    })
  const events = new AppEventBus()
  const list = new PagedListBloc({ load, idOf: (item) => item, events })
  return { events, list, requests, last: () => requests.at(-1)! }
}

test('loads page by page to the end, one request at a time, without duplicates', async () => {
  const { list, requests, last } = openList()
  void list.loadMore()
  void list.loadMore()
  expect(requests.map(({ key }) => key)).toEqual([''])
  await last().respond({ items: ['a', 'b'], nextPageKey: 'k' })
  void list.loadMore()
  await last().respond({ items: ['b', 'c'], hasNextPage: false })
  await list.loadMore()
  expect(requests.map(({ key }) => key)).toEqual(['', 'k'])
  expect(list.state).toMatchObject({
    items: ['a', 'b', 'c'],
    status: 'success',
    hasNextPage: false,
    totalCount: 9,
  })
})

test('revalidates in the background, and keeps its items if that fails', async () => {
  const { list, last } = openList()
  void list.loadMore()
  await last().respond({ items: ['a', 'b'], nextPageKey: 'k' })
  const states: string[] = []
  list.subscribe(() => states.push(`${list.state.status} ${list.state.items.join('')}`))
  void list.revalidate()
  await last().fail()
  void list.revalidate()
  await last().respond({ items: ['n', 'a'] })
  expect(states).toEqual(['success na'])
})

test('keeps showing the error during an automatic retry, but not after a tap', async () => {
  const { events, list, requests, last } = openList()
  void list.loadMore()
  await last().respond({ items: ['a'], nextPageKey: 'k' })
  void list.loadMore()
  await last().fail()
  const states: string[] = []
  list.subscribe(() => states.push(`${list.state.status} ${list.state.items.join('')}`))
  events.send('ConnectionRestored', {})
  await last().fail()
  expect(states).toEqual([])
  void list.retry()
  await last().fail()
  events.send('ConnectionRestored', {})
  await last().respond({ items: ['b'] })
  expect(states).toEqual(['loading a', 'error a', 'success ab'])
  expect(requests.map(({ key }) => key)).toEqual(['', 'k', 'k', 'k', 'k'])
})

test('ends when the next key is that of the same page', async () => {
  const { list, last } = openList()
  void list.loadMore()
  await last().respond({ nextPageKey: '' })
  expect(list.state.hasNextPage).toBe(false)
})

test('keeps its items when a page fails, and retries that page', async () => {
  const { list, requests, last } = openList()
  void list.loadMore()
  await last().respond({ items: ['a', 'b'], nextPageKey: 'k' })
  void list.loadMore()
  await last().fail()
  expect(list.state).toMatchObject({ items: ['a', 'b'], status: 'error', page: 'next' })
  await list.loadMore()
  expect(requests).toHaveLength(2)
  void list.retry()
  await last().respond({ items: ['c'] })
  expect(requests.map(({ key }) => key)).toEqual(['', 'k', 'k'])
  expect(list.state).toMatchObject({ items: ['a', 'b', 'c'], status: 'success' })

  void list.refresh()
  expect(list.state.items).toEqual(['a', 'b', 'c'])
  await last().fail()
  expect(list.state).toMatchObject({ items: ['a', 'b', 'c'], status: 'error', page: 'first' })
})

test('refreshes as many items as the user has scrolled through', async () => {
  const { list, last } = openList()
  void list.loadMore()
  await last().respond({ items: ['a', 'b'], nextPageKey: 'k' })
  void list.loadMore()
  await last().respond({ items: ['c', 'd'] })

  void list.refreshInPlace()
  await last().respond({ items: ['b', 'c'], nextPageKey: 'k' })
  expect(list.state.items).toEqual(['a', 'b', 'c', 'd'])
  await last().fail()
  void list.retry()
  await last().respond({ items: ['b', 'c'], nextPageKey: 'k' })
  await last().respond({ items: ['d', 'e'], nextPageKey: 'n' })
  expect(list.state).toMatchObject({ items: ['b', 'c', 'd', 'e'], status: 'success' })
  void list.loadMore()
  expect(last().key).toBe('n')
})

test('ignores responses and failures from before a restart', async () => {
  const { list, requests, last } = openList()
  void list.loadMore()
  await last().respond({ items: ['old'], nextPageKey: 'k' })
  void list.loadMore()
  void list.restart()
  expect(list.state.items).toEqual([])
  await requests[1]!.respond({ items: ['late'] })
  expect(list.state).toMatchObject({ items: [], status: 'loading' })
  await last().respond({ items: ['new'], nextPageKey: 'n' })
  expect(last().key).toBe('')

  void list.refresh()
  list.clear()
  await last().fail()
  expect(list.state).toMatchObject({ items: [], status: 'initial' })
})

test('sends one request for several quick restarts', async () => {
  vi.useFakeTimers()
  const { list, requests } = openList()
  for (let typed = 0; typed < 3; typed++) {
    void list.restart(500)
    await vi.advanceTimersByTimeAsync(300)
  }
  expect(requests).toHaveLength(0)
  await vi.advanceTimersByTimeAsync(200)
  expect(requests).toHaveLength(1)
  vi.useRealTimers()
})

test('keeps a change that is made while a page is loading', async () => {
  const { list, last } = openList()
  void list.loadMore()
  await last().respond({ items: ['a', 'b'], nextPageKey: 'k' })
  void list.loadMore()
  list.changeItems((items) => items.filter((item) => item !== 'a' && item !== 'c'))
  await last().respond({ items: ['c', 'd'], nextPageKey: 'n' })
  expect(list.state.items).toEqual(['b', 'd'])
  void list.refresh()
  list.changeItems((items) => items.filter((item) => item !== 'b'))
  await last().respond({ items: ['b', 'e'] })
  expect(list.state).toMatchObject({ items: ['e'], totalCount: 8 })

  // A change also applies to pages that have already arrived while `refreshInPlace` is loading further ones.
  void list.refresh()
  await last().respond({ items: ['e', 'f', 'g'] })
  void list.refreshInPlace()
  await last().respond({ items: ['e', 'f'], nextPageKey: 'k' })
  list.changeItems((items) => items.filter((item) => item !== 'e'))
  await last().respond({ items: ['g', 'h'] })
  expect(list.state.items).toEqual(['f', 'g', 'h'])
})

test('subtracts an item that was removed elsewhere from the total', async () => {
  const { list, last } = openList()
  void list.loadMore()
  await last().respond({ items: ['a', 'b'], totalCount: 9 })
  list.changeItems((items) => items.filter((item) => item !== 'a'))
  expect(list.state).toMatchObject({ items: ['b'], totalCount: 8 })
})
