import { expect, it, vi } from 'vitest'
import { ApiError } from './api/api'
import { AppEventBus } from './events'
import { LoadedBloc } from './loaded-bloc'
import { failOffline } from './testing'

it('keeps its data when a load fails, retries later, and drops the data of the previous user', async () => {
  const events = new AppEventBus()
  const fetch = vi.fn(async () => 'first')
  const holder = new LoadedBloc(events, fetch)
  await vi.waitFor(() => expect(holder.state).toEqual({ status: 'success', data: 'first' }))

  fetch.mockImplementationOnce(failOffline)
  await holder.load()
  expect(holder.state).toEqual({ status: 'error', data: 'first' })
  events.send('ConnectionRestored', {})
  await vi.waitFor(() => expect(holder.state.status).toBe('success'))

  fetch.mockResolvedValueOnce('erstens')
  events.send('LanguageChanged', {})
  expect(holder.state.data).toBe('first')
  await vi.waitFor(() => expect(holder.state.data).toBe('erstens'))

  let respondLate!: (text: string) => void
  fetch.mockImplementationOnce(() => new Promise((resolve) => (respondLate = resolve)))
  const late = holder.load()
  fetch.mockResolvedValueOnce('second')
  events.send('UserChanged', {})
  expect(holder.state.data).toBe(null)
  await vi.waitFor(() => expect(holder.state.data).toBe('second'))
  respondLate('late')
  await late
  expect(holder.state.data).toBe('second')
})

it('finishes an outdated load only when the newest one has finished', async () => {
  const responses: ((text: string) => void)[] = []
  const fetch = () => new Promise<string>((resolve) => responses.push(resolve))
  const holder = new LoadedBloc(new AppEventBus(), fetch)
  const first = holder.load()
  void holder.load()
  responses[1]!('first')
  setTimeout(() => responses[2]!('second'), 10)
  await first
  expect(holder.state).toEqual({ status: 'success', data: 'second' })
})

it('does not interrupt a retry by the user when the server is reachable again', async () => {
  const events = new AppEventBus()
  const fetch = vi.fn(failOffline as () => Promise<string>)
  const holder = new LoadedBloc(events, fetch)
  await vi.waitFor(() => expect(holder.state.status).toBe('error'))
  let respond!: (text: string) => void
  fetch.mockImplementationOnce(() => new Promise((resolve) => (respond = resolve)))
  const retried = holder.retry()
  events.send('ConnectionRestored', {})
  respond('text')
  await retried
  expect(holder.state).toEqual({ status: 'success', data: 'text' })
})

it('revalidates in the background, also after a failed load', async () => {
  const events = new AppEventBus()
  const fetch = vi.fn(failOffline as () => Promise<string>)
  const holder = new LoadedBloc(events, fetch)
  await vi.waitFor(() => expect(holder.state.status).toBe('error'))
  const states: string[] = []
  holder.subscribe(() => states.push(`${holder.state.status} ${holder.state.data}`))
  events.send('ConnectionRestored', {})
  await vi.waitFor(() => expect(fetch).toHaveBeenCalledTimes(2))
  for (const text of ['first', 'second']) {
    await holder.revalidate()
    fetch.mockResolvedValueOnce(text)
    await holder.revalidate()
  }
  expect(states).toEqual(['success first', 'success second'])
})

it('drops data that was deleted elsewhere, and does not retry', async () => {
  const events = new AppEventBus()
  const fetch = vi.fn(async () => 'text')
  const holder = new LoadedBloc(events, fetch)
  await vi.waitFor(() => expect(holder.state.status).toBe('success'))
  fetch.mockRejectedValue(new ApiError('It does not exist', 'refused', 'NOT_FOUND'))
  await holder.load()
  expect(holder.state).toEqual({ status: 'gone', data: null })
  events.send('ConnectionRestored', {})
  expect(fetch).toHaveBeenCalledTimes(2)
})

it('does not hide bugs', async () => {
  const holder = new LoadedBloc<string>(new AppEventBus(), async () => 'text')
  const bug = new TypeError('Not a list')
  Reflect.set(holder, 'fetch', () => Promise.reject(bug))
  await expect(holder.load()).rejects.toBe(bug)
  expect(holder.state.status).toBe('error')
})
