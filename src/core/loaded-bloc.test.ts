import { expect, it, vi } from 'vitest'
import { ApiError } from './api/api'
import { AppEventBus } from './events'
import { LoadedBloc } from './loaded-bloc'
import { failOffline } from './testing'

it('keeps what it has through a failure, tries again, and shows nothing of the user before', async () => {
  const events = new AppEventBus()
  const fetch = vi.fn(async () => 'first')
  const thing = new LoadedBloc(events, fetch)
  await vi.waitFor(() => expect(thing.state).toEqual({ status: 'success', data: 'first' }))

  fetch.mockImplementationOnce(failOffline)
  await thing.load()
  expect(thing.state).toEqual({ status: 'error', data: 'first' })
  events.send('ConnectionRestored', {})
  await vi.waitFor(() => expect(thing.state.status).toBe('success'))

  fetch.mockResolvedValueOnce('erstens')
  events.send('LanguageChanged', {})
  expect(thing.state.data).toBe('first')
  await vi.waitFor(() => expect(thing.state.data).toBe('erstens'))

  let answerLate!: (text: string) => void
  fetch.mockImplementationOnce(() => new Promise((resolve) => (answerLate = resolve)))
  const late = thing.load()
  fetch.mockResolvedValueOnce('second')
  events.send('UserChanged', {})
  expect(thing.state.data).toBe(null)
  await vi.waitFor(() => expect(thing.state.data).toBe('second'))
  answerLate('late')
  await late
  expect(thing.state.data).toBe('second')
})

it('is there for whoever has waited, also when another load has overtaken theirs', async () => {
  const answers: ((text: string) => void)[] = []
  const fetch = () => new Promise<string>((resolve) => answers.push(resolve))
  const thing = new LoadedBloc(new AppEventBus(), fetch)
  const first = thing.load()
  void thing.load()
  answers[1]!('first')
  setTimeout(() => answers[2]!('second'), 10)
  await first
  expect(thing.state).toEqual({ status: 'success', data: 'second' })
})

it('goes on with what the user has asked for when the server comes back meanwhile', async () => {
  const events = new AppEventBus()
  const fetch = vi.fn(failOffline as () => Promise<string>)
  const thing = new LoadedBloc(events, fetch)
  await vi.waitFor(() => expect(thing.state.status).toBe('error'))
  let answer!: (text: string) => void
  fetch.mockImplementationOnce(() => new Promise((resolve) => (answer = resolve)))
  const asked = thing.retry()
  events.send('ConnectionRestored', {})
  answer('text')
  await asked
  expect(thing.state).toEqual({ status: 'success', data: 'text' })
})

it('is renewed without a word, and what was lost before comes then', async () => {
  const events = new AppEventBus()
  const fetch = vi.fn(failOffline as () => Promise<string>)
  const thing = new LoadedBloc(events, fetch)
  await vi.waitFor(() => expect(thing.state.status).toBe('error'))
  const seen: string[] = []
  thing.subscribe(() => seen.push(`${thing.state.status} ${thing.state.data}`))
  events.send('ConnectionRestored', {})
  await vi.waitFor(() => expect(fetch).toHaveBeenCalledTimes(2))
  for (const text of ['first', 'second']) {
    await thing.revalidate()
    fetch.mockResolvedValueOnce(text)
    await thing.revalidate()
  }
  expect(seen).toEqual(['success first', 'success second'])
})

it('lets go of what was deleted elsewhere, and asks for it no more', async () => {
  const events = new AppEventBus()
  const fetch = vi.fn(async () => 'text')
  const thing = new LoadedBloc(events, fetch)
  await vi.waitFor(() => expect(thing.state.status).toBe('success'))
  fetch.mockRejectedValue(new ApiError('It does not exist', 'refused', 'NOT_FOUND'))
  await thing.load()
  expect(thing.state).toEqual({ status: 'gone', data: null })
  events.send('ConnectionRestored', {})
  expect(fetch).toHaveBeenCalledTimes(2)
})

it('hides no fault of our own', async () => {
  const thing = new LoadedBloc<string>(new AppEventBus(), async () => 'text')
  const broken = new TypeError('Not a list')
  Reflect.set(thing, 'fetch', () => Promise.reject(broken))
  await expect(thing.load()).rejects.toBe(broken)
  expect(thing.state.status).toBe('error')
})
