import { expect, test, vi } from 'vitest'
import { ApiError } from './api/api'
import { AppEventBus } from './events'
import { PagedListBloc, type ListPage } from './paged-list-bloc'

/** A server whose responses are triggered by the test. */
function slowServer() {
  const requests: {
    key: string
    answer: (page: Partial<ListPage<string>>) => Promise<void>
    fail: () => Promise<void>
  }[] = []
  const load = (key: string) =>
    new Promise<ListPage<string>>((resolve, reject) => {
      const settled = () => new Promise<void>((done) => setTimeout(done))
      requests.push({
        key,
        answer: (page) => {
          resolve({ items: [], totalCount: 9, hasNextPage: true, nextPageKey: `after ${key}`, ...page })
          return settled()
        },
        fail: () => {
          reject(new ApiError('Away', 'offline'))
          return settled()
        },
      })
    })
  const events = new AppEventBus()
  const list = new PagedListBloc({ load, idOf: (item) => item, events })
  return { events, list, requests, last: () => requests.at(-1)! }
}

test('grows page by page to its end, one request at a time, and drops what comes twice', async () => {
  const { list, requests, last } = slowServer()
  void list.loadMore()
  void list.loadMore()
  expect(requests.map(({ key }) => key)).toEqual([''])
  await last().answer({ items: ['a', 'b'], nextPageKey: 'k' })
  void list.loadMore()
  await last().answer({ items: ['b', 'c'], hasNextPage: false })
  await list.loadMore()
  expect(requests.map(({ key }) => key)).toEqual(['', 'k'])
  expect(list.state).toMatchObject({
    items: ['a', 'b', 'c'],
    status: 'success',
    hasNextPage: false,
    totalCount: 9,
  })
})

test('is renewed in its place and without a word, also when that fails', async () => {
  const { list, last } = slowServer()
  void list.loadMore()
  await last().answer({ items: ['a', 'b'], nextPageKey: 'k' })
  const seen: string[] = []
  list.subscribe(() => seen.push(`${list.state.status} ${list.state.items.join('')}`))
  void list.revalidate()
  await last().fail()
  void list.revalidate()
  await last().answer({ items: ['n', 'a'] })
  expect(seen).toEqual(['success na'])
})

test('an error stands while it is tried again by itself, but not after a tap', async () => {
  const { events, list, requests, last } = slowServer()
  void list.loadMore()
  await last().answer({ items: ['a'], nextPageKey: 'k' })
  void list.loadMore()
  await last().fail()
  const seen: string[] = []
  list.subscribe(() => seen.push(`${list.state.status} ${list.state.items.join('')}`))
  events.send('ConnectionRestored', {})
  await last().fail()
  expect(seen).toEqual([])
  void list.retry()
  await last().fail()
  events.send('ConnectionRestored', {})
  await last().answer({ items: ['b'] })
  expect(seen).toEqual(['loading a', 'error a', 'success ab'])
  expect(requests.map(({ key }) => key)).toEqual(['', 'k', 'k', 'k', 'k'])
})

test('ends when the next key leads back to the same page', async () => {
  const { list, last } = slowServer()
  void list.loadMore()
  await last().answer({ nextPageKey: '' })
  expect(list.state.hasNextPage).toBe(false)
})

test('keeps what is there when a page fails, and asks for that page again', async () => {
  const { list, requests, last } = slowServer()
  void list.loadMore()
  await last().answer({ items: ['a', 'b'], nextPageKey: 'k' })
  void list.loadMore()
  await last().fail()
  expect(list.state).toMatchObject({ items: ['a', 'b'], status: 'error', page: 'next' })
  await list.loadMore()
  expect(requests).toHaveLength(2)
  void list.retry()
  await last().answer({ items: ['c'] })
  expect(requests.map(({ key }) => key)).toEqual(['', 'k', 'k'])
  expect(list.state).toMatchObject({ items: ['a', 'b', 'c'], status: 'success' })

  void list.refresh()
  expect(list.state.items).toEqual(['a', 'b', 'c'])
  await last().fail()
  expect(list.state).toMatchObject({ items: ['a', 'b', 'c'], status: 'error', page: 'first' })
})

test('keeps the place of somebody who is far down when the list has changed', async () => {
  const { list, last } = slowServer()
  void list.loadMore()
  await last().answer({ items: ['a', 'b'], nextPageKey: 'k' })
  void list.loadMore()
  await last().answer({ items: ['c', 'd'] })

  void list.refreshInPlace()
  await last().answer({ items: ['b', 'c'], nextPageKey: 'k' })
  expect(list.state.items).toEqual(['a', 'b', 'c', 'd'])
  await last().fail()
  void list.retry()
  await last().answer({ items: ['b', 'c'], nextPageKey: 'k' })
  await last().answer({ items: ['d', 'e'], nextPageKey: 'n' })
  expect(list.state).toMatchObject({ items: ['b', 'c', 'd', 'e'], status: 'success' })
  void list.loadMore()
  expect(last().key).toBe('n')
})

test('ignores answers and failures from before a restart', async () => {
  const { list, requests, last } = slowServer()
  void list.loadMore()
  await last().answer({ items: ['old'], nextPageKey: 'k' })
  void list.loadMore()
  void list.restart()
  expect(list.state.items).toEqual([])
  await requests[1]!.answer({ items: ['late'] })
  expect(list.state).toMatchObject({ items: [], status: 'loading' })
  await last().answer({ items: ['new'], nextPageKey: 'n' })
  expect(last().key).toBe('')

  void list.refresh()
  list.clear()
  await last().fail()
  expect(list.state).toMatchObject({ items: [], status: 'initial' })
})

test('asks once for restarts that follow each other quickly', async () => {
  vi.useFakeTimers()
  const { list, requests } = slowServer()
  for (let typed = 0; typed < 3; typed++) {
    void list.restart(500)
    await vi.advanceTimersByTimeAsync(300)
  }
  expect(requests).toHaveLength(0)
  await vi.advanceTimersByTimeAsync(200)
  expect(requests).toHaveLength(1)
  vi.useRealTimers()
})

test('keeps a change that is made while a page is on its way', async () => {
  const { list, last } = slowServer()
  void list.loadMore()
  await last().answer({ items: ['a', 'b'], nextPageKey: 'k' })
  void list.loadMore()
  list.changeItems((items) => items.filter((item) => item !== 'a' && item !== 'c'))
  await last().answer({ items: ['c', 'd'], nextPageKey: 'n' })
  expect(list.state.items).toEqual(['b', 'd'])
  void list.refresh()
  list.changeItems((items) => items.filter((item) => item !== 'b'))
  await last().answer({ items: ['b', 'e'] })
  expect(list.state).toMatchObject({ items: ['e'], totalCount: 8 })

  // A change also applies to pages that have already arrived while `refreshInPlace` is loading further ones.
  void list.refresh()
  await last().answer({ items: ['e', 'f', 'g'] })
  void list.refreshInPlace()
  await last().answer({ items: ['e', 'f'], nextPageKey: 'k' })
  list.changeItems((items) => items.filter((item) => item !== 'e'))
  await last().answer({ items: ['g', 'h'] })
  expect(list.state.items).toEqual(['f', 'g', 'h'])
})

test('counts an item that was removed elsewhere out of the total', async () => {
  const { list, last } = slowServer()
  void list.loadMore()
  await last().answer({ items: ['a', 'b'], totalCount: 9 })
  list.changeItems((items) => items.filter((item) => item !== 'a'))
  expect(list.state).toMatchObject({ items: ['b'], totalCount: 8 })
})
