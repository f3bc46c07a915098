import { afterEach, describe, expect, it, vi } from 'vitest'
import { switchLanguage } from '../../l10n'
import { Session } from '../session/session'
import { memoryStorage, Preferences } from '../storage/preferences'
import { ApiError, photoPlaceholder, type OnStale } from './api'
import { ApiClient } from './client'
import { ResponseCache } from './response-cache'
import type { Operation } from './operation'
import { AuthenticatedRestClient } from './rest'

const GetThing: Operation<{ thing: string }, object> = { name: 'GetThing', text: 'query GetThing { thing }' }
const config = { server: 'http://server', version: '1.0.0', clientBundle: '1.0.0 + 42', timeZone: 'UTC' }

/** Fake server with expiring tokens. */
class FakeServer {
  accounts = 0
  valid = ''
  knowsRefreshToken = true
  isAway = false
  tokenRefusal = 'FIREBASE_TOKEN_EXPIRED'
  thing: unknown = 'brick'
  /** Versions of the user's bricks, by source. */
  parts: Record<string, number> = {}
  /** Responses are delayed until this promise resolves. */
  isReady = Promise.resolve()
  readonly calls: string[] = []

  readonly fetch = vi.fn(async (address: RequestInfo | URL, init: RequestInit = {}): Promise<Response> => {
    const path = String(address).replace(config.server, '')
    this.calls.push(path)
    await Promise.resolve()
    if (this.isAway) throw new TypeError('Failed to fetch')
    if (path === '/auth/anonymous') return this.#session(`user${++this.accounts}`)
    if (path === '/auth/refresh') {
      if (!this.knowsRefreshToken) this.accounts++
      return this.#session(`user${this.accounts}`)
    }
    const accepted = new Headers(init.headers).get('Authorization') === `Bearer ${this.valid}`
    if (path === '/file') return new Response('file', { status: accepted ? 200 : 401 })
    const answer = { data: { thing: this.thing }, extensions: { parts: this.parts } }
    if (accepted) await this.isReady
    return accepted
      ? Response.json(answer)
      : Response.json({ errors: [{ message: 'No', extensions: { code: this.tokenRefusal } }] })
  })

  #session(uid: string): Response {
    this.valid = `${uid}-token${this.calls.length}`
    return Response.json({ uid, token: this.valid, refresh_token: `${uid}-refresh`, expires_in: 3600 })
  }
}

function start(server = new FakeServer(), stored = new Map<string, string>()) {
  const preferences = new Preferences(memoryStorage(stored))
  const session = new Session(config.server, preferences, server.fetch)
  const answers = new ResponseCache(preferences)
  return {
    server,
    stored,
    session,
    answers,
    api: new ApiClient(config, session, answers, server.fetch),
    rest: new AuthenticatedRestClient(config, session, server.fetch),
  }
}

describe('the user', () => {
  it('is made once for all first requests and kept over restarts', async () => {
    const { server, stored, api } = start()
    await Promise.all([api.request(GetThing, {}), api.request(GetThing, {}), api.request(GetThing, {})])
    const again = start(server, stored)
    await again.api.request(GetThing, {})
    expect(server.calls.filter((path) => path.startsWith('/auth'))).toEqual(['/auth/anonymous'])
    expect(again.session.uid).toBe('user1')
  })

  it('is kept when the token can not be renewed, and goes on once the server is back', async () => {
    const { server, session, api } = start()
    await api.request(GetThing, {})
    server.valid = 'another'
    server.isAway = true
    await expect(api.request(GetThing, {})).rejects.toMatchObject({ kind: 'offline' })
    server.isAway = false
    expect(await api.request(GetThing, {})).toEqual({ thing: 'brick' })
    expect([session.uid, server.accounts]).toEqual(['user1', 1])
  })

  it('gives way to a new one only when the server no longer knows it', async () => {
    const { server, session, api } = start()
    await api.request(GetThing, {})
    const replaced = vi.fn()
    session.onUserReplaced = replaced
    server.valid = 'another'
    server.knowsRefreshToken = false
    await api.request(GetThing, {})
    expect(session.uid).toBe('user2')
    expect(replaced).toHaveBeenCalledOnce()
  })
})

it.each(['FIREBASE_TOKEN_EXPIRED', 'UNRECOGNIZED_USER_IDENTIFIER'])(
  'renews a token once for all requests that were refused with %s',
  async (refusal) => {
    const { server, api, rest } = start()
    await api.request(GetThing, {})
    server.calls.length = 0
    server.valid = 'another'
    server.tokenRefusal = refusal
    const answers = await Promise.all([
      api.request(GetThing, {}),
      api.request(GetThing, {}),
      rest.request('/file').then((response) => response.text()),
    ])
    expect(answers).toEqual([{ thing: 'brick' }, { thing: 'brick' }, 'file'])
    expect(server.calls.filter((path) => path === '/auth/refresh')).toHaveLength(1)
  },
)

it('sends a photo as a file, once more where the token had run out', async () => {
  const { server, api } = start()
  await api.request(GetThing, {})
  server.valid = 'another'
  const photo = new Blob(['pile'])
  expect(await api.request(GetThing, { image: photoPlaceholder }, { photo })).toEqual({ thing: 'brick' })
  const forms = server.fetch.mock.calls.flatMap(([, init]) =>
    init?.body instanceof FormData ? init.body : [],
  )
  expect(forms).toHaveLength(2)
  for (const form of forms) {
    expect(await (form.get('photo') as File).text()).toBe('pile')
    expect(JSON.parse(form.get('operation') as string)).toMatchObject({ variables: { image: 'file:photo' } })
  }
})

describe('the last answer', () => {
  const addresses = (answers: Map<string, Response>) =>
    [...answers.keys()].map((path) => ({ url: `http://app${path}` }))

  /** Fakes the browser's cache storage. */
  function keepAnswers() {
    const answers = new Map<string, Response>()
    const cache = {
      match: async (address: string) => answers.get(address.replace('http://app', ''))?.clone(),
      put: async (path: string, answer: Response) => {
        answers.delete(path)
        answers.set(path, answer)
      },
      keys: async () => addresses(answers),
      delete: async ({ url }: { url: string }) => answers.delete(url.slice('http://app'.length)),
    }
    vi.stubGlobal('caches', { open: async () => cache })
    return answers
  }
  afterEach(() => void vi.unstubAllGlobals())

  const ask = (
    api: ApiClient,
    {
      variables = {},
      operation = GetThing,
      onStale = () => {},
      isIndependentOfParts = false,
    }: {
      variables?: object
      operation?: typeof GetThing
      onStale?: OnStale | null
      isIndependentOfParts?: boolean
    } = {},
  ) =>
    api.request(operation, variables, { onStale, isIndependentOfParts }).catch(({ kind }: ApiError) => kind)

  /** Delays responses until the returned function is called. */
  function holdBack(server: FakeServer) {
    let answer = () => {}
    server.isReady = new Promise((resolve) => (answer = resolve))
    return answer
  }

  it('does while the server is away, for the same question of the same user', async () => {
    keepAnswers()
    const { server, stored, session, api } = start()
    await api.request(GetThing, {})
    await ask(api)
    await ask(api, { variables: { id: 2 }, onStale: null })
    server.isAway = true
    const again = start(server, stored).api
    const heard = vi.fn()
    again.onRequestStarted = () => heard
    const back = vi.fn()
    expect(await ask(again, { onStale: (reconnected) => void reconnected.then(back) })).toEqual({
      thing: 'brick',
    })
    expect(await ask(again, { variables: { id: 2 } })).toEqual({ thing: 'brick' })
    // A screen that already shows data wants an error here, not a cached response.
    expect(await ask(again, { onStale: null })).toBe('offline')
    expect(await ask(again, { variables: { id: 3 } })).toBe('offline')
    // A newer version of the app sends a different query.
    const operation = { ...GetThing, text: 'query GetThing { thing size }' }
    expect(await ask(again, { operation })).toBe('offline')

    for (const call of [back, heard]) expect(call).not.toHaveBeenCalled()
    server.isAway = false
    await again.request(GetThing, {})
    expect(heard).toHaveBeenCalledWith({ thing: 'brick' })
    await vi.waitFor(() => expect(back).toHaveBeenCalledOnce())
    await session.switchToAnonymous()
    server.isAway = true
    expect(await ask(api)).toBe('offline')
  })

  it('does when the new one keeps the user waiting, until that has come', async () => {
    keepAnswers()
    const { server, api } = start()
    await api.request(GetThing, {})
    await ask(api)
    vi.useFakeTimers()
    const answer = server.fetch.getMockImplementation()!
    server.fetch.mockImplementation(async (...request) => {
      await new Promise((done) => setTimeout(done, 30_000))
      return answer(...request)
    })
    const back = vi.fn()
    const asked = ask(api, { onStale: (reconnected) => void reconnected.then(back) })
    await vi.advanceTimersByTimeAsync(4000)
    expect(await asked).toEqual({ thing: 'brick' })
    // After a slow response, the next cached one comes sooner. Requests without one still wait.
    const next = ask(api)
    const other = ask(api, { variables: { id: 2 } })
    await vi.advanceTimersByTimeAsync(1000)
    expect(await next).toEqual({ thing: 'brick' })
    expect(back).not.toHaveBeenCalled()
    await vi.advanceTimersByTimeAsync(30_000)
    vi.useRealTimers()
    expect(await other).toEqual({ thing: 'brick' })
    expect(back).toHaveBeenCalledOnce()
  })

  it('never stands for a refusal', async () => {
    keepAnswers()
    const { server, api } = start()
    await api.request(GetThing, {})
    await ask(api)
    server.fetch.mockImplementation(async () => Response.json({ errors: [{ message: 'Gone' }] }))
    expect(await ask(api)).toBe('refused')
  })

  it('does only while all that it tells of is as it was', async () => {
    keepAnswers()
    const { server, stored, api } = start()
    await api.request(GetThing, {})
    const pile = { variables: { data_source: 'CURRENT' } }
    const sets = { variables: { data_source: 'COLLECTION' } }
    const all = { variables: { id: 'all' } }
    const none = { variables: { id: 'none' }, isIndependentOfParts: true }
    const questions = [pile, sets, all, none]
    const known = async (app = start(server, stored).api) => {
      server.isAway = true
      const answers = await Promise.all(questions.map((question) => ask(app, question)))
      server.isAway = false
      return answers.map((answer) => answer !== 'offline')
    }
    server.parts = { CURRENT: 1, COLLECTION: 2 }
    for (const question of questions) await ask(api, question)
    expect(await known()).toEqual([true, true, true, true])

    // The pile changes while this request is pending. The phone learns that from the next response.
    const answer = holdBack(server)
    const late = ask(api, { ...pile, onStale: null })
    await vi.waitFor(() => expect(server.calls.at(-1)).toBe('/graphql'))
    server.isReady = Promise.resolve()
    server.parts = { CURRENT: 3, COLLECTION: 2 }
    await api.request(GetThing, {})
    answer()
    await late
    expect(await known()).toEqual([false, true, false, true])

    for (const question of questions) await ask(api, question)
    expect(await known()).toEqual([true, true, true, true])
    await switchLanguage('de')
    expect(await known()).toEqual([false, false, false, false])
    await switchLanguage('en')
  })

  it('is told with what the user has changed since', async () => {
    keepAnswers()
    const { server, stored, api } = start()
    await api.request(GetThing, {})
    server.thing = [
      { id: 'a', in_favorite: false },
      { id: 'b', in_favorite: false },
    ]
    await ask(api)
    await api.request(GetThing, {}, { cachePatch: () => ({ id: 'a', in_favorite: true }) })
    server.isAway = true
    const changed = [
      { id: 'a', in_favorite: true },
      { id: 'b', in_favorite: false },
    ]
    expect(await ask(start(server, stored).api)).toEqual({ thing: changed })

    // Another phone has undone the change.
    server.isAway = false
    await new Promise((resolve) => setTimeout(resolve, 2))
    await ask(api)
    server.isAway = true
    expect(await ask(api)).toEqual({ thing: server.thing })
  })

  it('no longer lists what the user has hidden since, nor posts of somebody hidden, and names them with no idea', async () => {
    keepAnswers()
    const { server, api, answers, session } = start()
    await api.request(GetThing, {})
    const things = [
      { id: 'a' },
      { id: 'b', author: { id: 'mira' } },
      { node: { id: 'c' } },
      { id: 'd', author: null },
      { node: { id: 'e', user: { id: 'mira' } } },
    ]
    server.thing = { edges: things }
    await ask(api)
    for (const id of ['a', 'mira', 'c']) answers.patch(session.uid!, { id, is_hidden: true })
    server.isAway = true
    expect(await ask(api)).toEqual({ thing: { edges: [things[3], { node: { id: 'e', user: null } }] } })
  })

  it('gives way to the true one that comes late, unless the user has changed something meanwhile', async () => {
    keepAnswers()
    const { server, api } = start()
    await api.request(GetThing, {})
    await ask(api)
    vi.useFakeTimers()
    for (const text of [GetThing.text, 'mutation GetOrCreate { thing }', 'mutation Change { thing }']) {
      const answer = holdBack(server)
      let again: ReturnType<typeof ask> | undefined
      const onStale: OnStale = (reconnected) =>
        void reconnected.then(() => (again = ask(api, { onStale: null })))
      const old = ask(api, { onStale })
      await vi.advanceTimersByTimeAsync(4000)
      expect(await old).toEqual({ thing: 'brick' })

      // A response to another request must not trigger the reload.
      server.isReady = Promise.resolve()
      await api.request({ ...GetThing, text }, { id: 'other' })
      expect(again).toBe(undefined)
      const questions = server.calls.length
      answer()
      await vi.waitFor(() => expect(again).toBeDefined())
      await again
      expect(server.calls.length - questions).toBe(text.includes('Change') ? 1 : 0)
      await vi.advanceTimersByTimeAsync(100)
    }
    vi.useRealTimers()
  })

  it('holds also for who signs in, but says nothing of the bricks that they have', async () => {
    keepAnswers()
    const { server, session, answers, api } = start()
    await api.request(GetThing, {})
    server.parts = { CURRENT: 1 }
    const pile = { variables: { data_source: 'CURRENT' } }
    const idea = { variables: { id: 'idea' }, isIndependentOfParts: true }
    for (const question of [pile, idea]) await ask(api, question)
    answers.resetPartsVersions(session.uid!)
    server.isAway = true
    expect(await ask(api, pile)).toBe('offline')
    expect(await ask(api, idea)).toEqual({ thing: 'brick' })
  })

  it('goes when there are too many newer ones, or another user comes', async () => {
    const answers = keepAnswers()
    const { session, api } = start()
    await api.request(GetThing, {})
    for (let id = 0; id < 400; id++) await ask(api, { variables: { id } })
    await vi.waitFor(() => expect(answers.size).toBeLessThan(330))
    expect([...answers.keys()].at(-1)).toContain('399')
    await session.switchToAnonymous()
    await ask(api)
    await vi.waitFor(() => expect(answers.size).toBe(1))
  })
})

it('sends a request a second time at most', async () => {
  const { server, api } = start()
  const fetch = server.fetch.getMockImplementation()!
  server.fetch.mockImplementation((address, init) =>
    String(address).endsWith('/graphql')
      ? Promise.resolve(
          Response.json({ errors: [{ message: 'No', extensions: { code: server.tokenRefusal } }] }),
        )
      : fetch(address, init),
  )
  await expect(api.request(GetThing, {})).rejects.toMatchObject({
    kind: 'refused',
    code: server.tokenRefusal,
  })
  expect(server.fetch.mock.calls.filter(([address]) => String(address).endsWith('/graphql'))).toHaveLength(2)
})

it.each<[string, () => Response, Partial<ApiError>]>([
  [
    'an error of the operation',
    () => Response.json({ data: null, errors: [{ message: 'Gone' }] }),
    { kind: 'refused', message: 'Gone' },
  ],
  [
    'an error with a status',
    () => Response.json({ errors: [{ message: 'Bad' }] }, { status: 400 }),
    { kind: 'refused', message: 'Bad' },
  ],
  ['nothing', () => Response.json({}), { kind: 'refused' }],
  ['a page', () => new Response('<html>', { status: 500 }), { kind: 'refused' }],
  ['a gateway without a server', () => new Response('', { status: 502 }), { kind: 'offline' }],
])('tells what went wrong: %s', async (_name, answer, error) => {
  const { server, api } = start()
  await api.request(GetThing, {})
  server.fetch.mockImplementation(async () => answer())
  await expect(api.request(GetThing, {})).rejects.toMatchObject(error)
})

describe('a question that gets lost on the way', () => {
  const Change = { ...GetThing, text: 'mutation Change { thing }' }
  const lost = () => Promise.reject(new TypeError('Failed to fetch'))
  const withoutServer = () => Promise.resolve(new Response('', { status: 503 }))
  const forEver = (_address: unknown, { signal }: RequestInit = {}) =>
    new Promise<Response>((_resolve, reject) => {
      signal?.addEventListener('abort', () => reject(signal.reason as Error))
    })

  it.each([
    ['without a network', GetThing, [lost], 'brick', 2],
    ['at a gateway', GetThing, [withoutServer], 'brick', 2],
    ['for ever', GetThing, [forEver], 'brick', 2],
    ['twice', GetThing, [lost, lost], 'offline', 2],
    ['as a change', Change, [lost], 'offline', 1],
    ['as a change that may arrive twice', Change, [lost], 'brick', 2, { isIdempotent: true }],
  ])('%s', async (_name, operation, losses, outcome, requests, options?) => {
    const { server, api } = start()
    await api.request(GetThing, {})
    server.calls.length = 0
    server.fetch.mockClear()
    for (const loss of losses) server.fetch.mockImplementationOnce(loss)
    const ended = vi.fn()
    api.onRequestEnded = ended
    const answer = api.request(operation, {}, { timeoutMs: 1500, ...options }).then(
      ({ thing }) => thing,
      ({ kind }: ApiError) => kind,
    )
    expect(await answer).toBe(outcome)
    expect(server.fetch).toHaveBeenCalledTimes(requests)
    // Only the final result is reported, not the failure that a retry has made good.
    expect(ended).toHaveBeenCalledOnce()
    expect(ended.mock.calls[0]![0]?.kind).toBe(outcome === 'brick' ? undefined : outcome)
  })

  it.each([
    ['is not sent again as a change that another of its kind has followed', true, 'offline', 2],
    ['is sent again as a change that one of something else has followed', false, { thing: 'brick' }, 3],
  ])('%s', async (_name, isIdempotent, outcome, requests) => {
    const { server, api } = start()
    await api.request(GetThing, {})
    server.fetch.mockClear()
    server.fetch.mockImplementationOnce(lost)
    const first = api.request(Change, {}, { isIdempotent: true }).catch(({ kind }: ApiError) => kind)
    await api.request(Change, {}, { isIdempotent })
    expect(await first).toEqual(outcome)
    expect(server.fetch).toHaveBeenCalledTimes(requests)
  })

  it('is not sent again as a change for whoever uses the phone next', async () => {
    const { server, session, api } = start()
    await api.request(GetThing, {})
    server.fetch.mockImplementationOnce(lost)
    const change = api.request(Change, {}, { isIdempotent: true }).catch(({ kind }: ApiError) => kind)
    await session.switchToAnonymous()
    expect(await change).toBe('offline')
  })

  it('is not asked again while the server is away', async () => {
    const { server, api } = start()
    await api.request(GetThing, {})
    server.isAway = true
    await api.request(GetThing, {}).catch(() => {})
    server.fetch.mockClear()
    await Promise.allSettled([api.request(GetThing, {}), api.request(GetThing, {})])
    expect(server.fetch).toHaveBeenCalledTimes(2)
  })
})

it.each([
  ['', (signal: AbortSignal) => signal.reason as Error],
  [' in an older Chrome', () => new DOMException('Aborted', 'AbortError')],
])('gives up after its time, and when its caller does%s', async (_, errorOf) => {
  const { server, api } = start()
  await api.request(GetThing, {})
  server.fetch.mockImplementation(
    (_address, init) =>
      new Promise((_resolve, reject) => {
        init?.signal?.addEventListener('abort', () => reject(errorOf(init.signal!)))
      }),
  )
  await expect(api.request(GetThing, {}, { timeoutMs: 10 })).rejects.toMatchObject({ kind: 'timeout' })
  const caller = new AbortController()
  const request = api.request(GetThing, {}, { signal: caller.signal })
  caller.abort()
  await expect(request).rejects.toMatchObject({ kind: 'aborted' })
})
