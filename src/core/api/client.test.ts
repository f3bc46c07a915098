import { afterEach, describe, expect, it, vi } from 'vitest'
import { switchLanguage } from '../../l10n'
import { Session } from '../session/session'
import { memoryStorage, Preferences } from '../storage/preferences'
import { wait } from '../wait'
import { ApiError, photoPlaceholder, type OnStale } from './api'
import { ApiClient } from './client'
import { ResponseCache } from './response-cache'
import type { Operation } from './operation'
import { AuthenticatedRestClient } from './rest'

const GetThing: Operation<{ thing: string }, object> = { name: 'GetThing', text: 'query GetThing { thing }' }
const config = { server: 'http://server', version: '1.0.0', clientBundle: '1.0.0 + 42', timeZone: 'UTC' }

/** Server whose tokens can be made invalid. */
class FakeServer {
  accounts = 0
  validToken = ''
  knowsRefreshToken = true
  isUnreachable = false
  tokenErrorCode = 'FIREBASE_TOKEN_EXPIRED'
  thing: unknown = 'brick'
  /** Versions of the user's bricks, by source. */
  parts: Record<string, number> = {}
  /** Responses wait for this promise. */
  responsesReleased = Promise.resolve()
  readonly paths: string[] = []

  readonly fetch = vi.fn(async (url: RequestInfo | URL, init: RequestInit = {}): Promise<Response> => {
    const path = String(url).replace(config.server, '')
    this.paths.push(path)
    await Promise.resolve()
    if (this.isUnreachable) throw new TypeError('Failed to fetch')
    if (path === '/auth/anonymous') return this.#session(`user${++this.accounts}`)
    if (path === '/auth/refresh') {
      if (!this.knowsRefreshToken) this.accounts++
      return this.#session(`user${this.accounts}`)
    }
    const isAuthorized = new Headers(init.headers).get('Authorization') === `Bearer ${this.validToken}`
    if (path === '/file') return new Response('file', { status: isAuthorized ? 200 : 401 })
    const body = { data: { thing: this.thing }, extensions: { parts: this.parts } }
    if (isAuthorized) await this.responsesReleased
    return isAuthorized
      ? Response.json(body)
      : Response.json({ errors: [{ message: 'No', extensions: { code: this.tokenErrorCode } }] })
  })

  #session(uid: string): Response {
    this.validToken = `${uid}-token${this.paths.length}`
    return Response.json({ uid, token: this.validToken, refresh_token: `${uid}-refresh`, expires_in: 3600 })
  }
}

function startApp(server = new FakeServer(), stored = new Map<string, string>()) {
  const preferences = new Preferences(memoryStorage(stored))
  const session = new Session(config.server, preferences, server.fetch)
  const responseCache = new ResponseCache(preferences)
  return {
    server,
    stored,
    session,
    responseCache,
    api: new ApiClient(config, session, responseCache, server.fetch),
    rest: new AuthenticatedRestClient(config, session, server.fetch),
  }
}

describe('the user', () => {
  it('is created once for all first requests, and stays after a restart', async () => {
    const { server, stored, api } = startApp()
    await Promise.all([api.request(GetThing, {}), api.request(GetThing, {}), api.request(GetThing, {})])
    const restarted = startApp(server, stored)
    await restarted.api.request(GetThing, {})
    expect(server.paths.filter((path) => path.startsWith('/auth'))).toEqual(['/auth/anonymous'])
    expect(restarted.session.uid).toBe('user1')
  })

  it('stays when the token cannot be refreshed, and can continue once the server is back', async () => {
    const { server, session, api } = startApp()
    await api.request(GetThing, {})
    server.validToken = 'another'
    server.isUnreachable = true
    await expect(api.request(GetThing, {})).rejects.toMatchObject({ kind: 'offline' })
    server.isUnreachable = false
    expect(await api.request(GetThing, {})).toEqual({ thing: 'brick' })
    expect([session.uid, server.accounts]).toEqual(['user1', 1])
  })

  it('is replaced only when the server no longer knows them', async () => {
    const { server, session, api } = startApp()
    await api.request(GetThing, {})
    const onUserReplaced = vi.fn()
    session.onUserReplaced = onUserReplaced
    server.validToken = 'another'
    server.knowsRefreshToken = false
    await api.request(GetThing, {})
    expect(session.uid).toBe('user2')
    expect(onUserReplaced).toHaveBeenCalledOnce()
  })
})

it.each(['FIREBASE_TOKEN_EXPIRED', 'UNRECOGNIZED_USER_IDENTIFIER'])(
  'refreshes a token once for all requests that were rejected with %s',
  async (errorCode) => {
    const { server, api, rest } = startApp()
    await api.request(GetThing, {})
    server.paths.length = 0
    server.validToken = 'another'
    server.tokenErrorCode = errorCode
    const responses = await Promise.all([
      api.request(GetThing, {}),
      api.request(GetThing, {}),
      rest.request('/file').then((response) => response.text()),
    ])
    expect(responses).toEqual([{ thing: 'brick' }, { thing: 'brick' }, 'file'])
    expect(server.paths.filter((path) => path === '/auth/refresh')).toHaveLength(1)
  },
)

it('sends a photo as a file, and again if the token had expired', async () => {
  const { server, api } = startApp()
  await api.request(GetThing, {})
  server.validToken = 'another'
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

describe('a cached response', () => {
  const requestsIn = (stored: Map<string, Response>) =>
    [...stored.keys()].map((path) => ({ url: `http://app${path}` }))

  /** Replaces the browser's cache storage, and returns the stored responses by path. */
  function mockCacheStorage() {
    const stored = new Map<string, Response>()
    const cache = {
      match: async (url: string) => stored.get(url.replace('http://app', ''))?.clone(),
      put: async (path: string, response: Response) => {
        stored.delete(path)
        stored.set(path, response)
      },
      keys: async () => requestsIn(stored),
      delete: async ({ url }: { url: string }) => stored.delete(url.slice('http://app'.length)),
    }
    vi.stubGlobal('caches', { open: async () => cache })
    return stored
  }
  afterEach(() => void vi.unstubAllGlobals())

  const requestThing = (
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

  /** Delays all responses until the returned function is called. */
  function holdResponses(server: FakeServer) {
    let release = () => {}
    server.responsesReleased = new Promise((resolve) => (release = resolve))
    return release
  }

  it('is returned while the server is unreachable, for the same request of the same user', async () => {
    mockCacheStorage()
    const { server, stored, session, api } = startApp()
    await api.request(GetThing, {})
    await requestThing(api)
    await requestThing(api, { variables: { id: 2 }, onStale: null })
    server.isUnreachable = true
    const restarted = startApp(server, stored).api
    const onResponse = vi.fn()
    restarted.onRequestStarted = () => onResponse
    const onReconnected = vi.fn()
    expect(
      await requestThing(restarted, { onStale: (reconnected) => void reconnected.then(onReconnected) }),
    ).toEqual({ thing: 'brick' })
    expect(await requestThing(restarted, { variables: { id: 2 } })).toEqual({ thing: 'brick' })
    // A screen that already shows data wants an error here, not a cached response.
    expect(await requestThing(restarted, { onStale: null })).toBe('offline')
    expect(await requestThing(restarted, { variables: { id: 3 } })).toBe('offline')
    // A newer version of the app sends a different query.
    const operation = { ...GetThing, text: 'query GetThing { thing size }' }
    expect(await requestThing(restarted, { operation })).toBe('offline')

    for (const callback of [onReconnected, onResponse]) expect(callback).not.toHaveBeenCalled()
    server.isUnreachable = false
    await restarted.request(GetThing, {})
    expect(onResponse).toHaveBeenCalledWith({ thing: 'brick' })
    await vi.waitFor(() => expect(onReconnected).toHaveBeenCalledOnce())
    await session.switchToAnonymous()
    server.isUnreachable = true
    expect(await requestThing(api)).toBe('offline')
  })

  it('is returned when the server is slow, until the new response arrives', async () => {
    mockCacheStorage()
    const { server, api } = startApp()
    await api.request(GetThing, {})
    await requestThing(api)
    vi.useFakeTimers()
    const fetch = server.fetch.getMockImplementation()!
    server.fetch.mockImplementation(async (...request) => {
      await new Promise((resolve) => setTimeout(resolve, 30_000))
      return fetch(...request)
    })
    const onReconnected = vi.fn()
    const first = requestThing(api, { onStale: (reconnected) => void reconnected.then(onReconnected) })
    await vi.advanceTimersByTimeAsync(4000)
    expect(await first).toEqual({ thing: 'brick' })
    // After a slow response, cached responses are returned sooner. Requests without a cached response still
    // wait.
    const second = requestThing(api)
    const uncached = requestThing(api, { variables: { id: 2 } })
    await vi.advanceTimersByTimeAsync(1000)
    expect(await second).toEqual({ thing: 'brick' })
    expect(onReconnected).not.toHaveBeenCalled()
    await vi.advanceTimersByTimeAsync(30_000)
    vi.useRealTimers()
    expect(await uncached).toEqual({ thing: 'brick' })
    expect(onReconnected).toHaveBeenCalledOnce()
  })

  it('never hides an error response', async () => {
    mockCacheStorage()
    const { server, api } = startApp()
    await api.request(GetThing, {})
    await requestThing(api)
    server.fetch.mockImplementation(async () => Response.json({ errors: [{ message: 'Gone' }] }))
    expect(await requestThing(api)).toBe('refused')
  })

  it('is returned only while the language and the bricks that it depends on are unchanged', async () => {
    mockCacheStorage()
    const { server, stored, api } = startApp()
    await api.request(GetThing, {})
    const pile = { variables: { data_source: 'CURRENT' } }
    const sets = { variables: { data_source: 'COLLECTION' } }
    const all = { variables: { id: 'all' } }
    const none = { variables: { id: 'none' }, isIndependentOfParts: true }
    const requests = [pile, sets, all, none]
    const areCached = async () => {
      const restarted = startApp(server, stored).api
      server.isUnreachable = true
      const responses = await Promise.all(requests.map((request) => requestThing(restarted, request)))
      server.isUnreachable = false
      return responses.map((response) => response !== 'offline')
    }
    server.parts = { CURRENT: 1, COLLECTION: 2 }
    for (const request of requests) await requestThing(api, request)
    expect(await areCached()).toEqual([true, true, true, true])

    // The quick-play scan changes while this request is pending. The phone learns that from the next
    // response.
    const releaseResponse = holdResponses(server)
    const late = requestThing(api, { ...pile, onStale: null })
    await vi.waitFor(() => expect(server.paths.at(-1)).toBe('/graphql'))
    server.responsesReleased = Promise.resolve()
    server.parts = { CURRENT: 3, COLLECTION: 2 }
    await api.request(GetThing, {})
    releaseResponse()
    await late
    expect(await areCached()).toEqual([false, true, false, true])

    for (const request of requests) await requestThing(api, request)
    expect(await areCached()).toEqual([true, true, true, true])
    await switchLanguage('de')
    expect(await areCached()).toEqual([false, false, false, false])
    await switchLanguage('en')
  })

  it('includes what the user has changed since', async () => {
    mockCacheStorage()
    const { server, stored, api } = startApp()
    await api.request(GetThing, {})
    server.thing = [
      { id: 'a', in_favorite: false },
      { id: 'b', in_favorite: false },
    ]
    await requestThing(api)
    await api.request(GetThing, {}, { cachePatch: () => ({ id: 'a', in_favorite: true }) })
    server.isUnreachable = true
    const changed = [
      { id: 'a', in_favorite: true },
      { id: 'b', in_favorite: false },
    ]
    expect(await requestThing(startApp(server, stored).api)).toEqual({ thing: changed })

    // The server still returns the old value, as if another phone had undone the change. This newer response
    // replaces the user's change in the cache.
    server.isUnreachable = false
    await new Promise((resolve) => setTimeout(resolve, 2))
    await requestThing(api)
    server.isUnreachable = true
    expect(await requestThing(api)).toEqual({ thing: server.thing })
  })

  it('leaves out what the user has hidden since, and posts and names of hidden users', async () => {
    mockCacheStorage()
    const { server, api, responseCache, session } = startApp()
    await api.request(GetThing, {})
    const things = [
      { id: 'a' },
      { id: 'b', author: { id: 'mira' } },
      { node: { id: 'c' } },
      { id: 'd', author: null },
      { node: { id: 'e', user: { id: 'mira' } } },
    ]
    server.thing = { edges: things }
    await requestThing(api)
    for (const id of ['a', 'mira', 'c']) responseCache.patch(session.uid!, { id, is_hidden: true })
    server.isUnreachable = true
    expect(await requestThing(api)).toEqual({
      thing: { edges: [things[3], { node: { id: 'e', user: null } }] },
    })
  })

  it('is replaced by the late response, unless the user has changed something meanwhile', async () => {
    mockCacheStorage()
    const { server, api } = startApp()
    await api.request(GetThing, {})
    await requestThing(api)
    vi.useFakeTimers()
    for (const text of [GetThing.text, 'mutation GetOrCreate { thing }', 'mutation Change { thing }']) {
      const releaseResponse = holdResponses(server)
      let reload: ReturnType<typeof requestThing> | undefined
      const onStale: OnStale = (reconnected) =>
        void reconnected.then(() => (reload = requestThing(api, { onStale: null })))
      const cached = requestThing(api, { onStale })
      await vi.advanceTimersByTimeAsync(4000)
      expect(await cached).toEqual({ thing: 'brick' })

      // A response to another request must not trigger the reload.
      server.responsesReleased = Promise.resolve()
      await api.request({ ...GetThing, text }, { id: 'other' })
      expect(reload).toBe(undefined)
      const requestCount = server.paths.length
      releaseResponse()
      await vi.waitFor(() => expect(reload).toBeDefined())
      await reload
      expect(server.paths.length - requestCount).toBe(text.includes('Change') ? 1 : 0)
      await vi.advanceTimersByTimeAsync(100)
    }
    vi.useRealTimers()
  })

  it('stays valid after signing in, unless it depends on the bricks', async () => {
    mockCacheStorage()
    const { server, session, responseCache, api } = startApp()
    await api.request(GetThing, {})
    server.parts = { CURRENT: 1 }
    const pile = { variables: { data_source: 'CURRENT' } }
    // Without bricks, the server sends no version.
    const noPockets = { variables: { data_source: 'POM' } }
    const idea = { variables: { id: 'idea' }, isIndependentOfParts: true }
    for (const request of [pile, noPockets, idea]) await requestThing(api, request)
    await wait(2) // the cache compares times in milliseconds
    responseCache.resetPartsVersions(session.uid!)
    server.isUnreachable = true
    expect(await requestThing(api, pile)).toBe('offline')
    expect(await requestThing(api, noPockets)).toBe('offline')
    expect(await requestThing(api, idea)).toEqual({ thing: 'brick' })
  })

  it('is replaced by the next one after the operator has restored a backup with fewer changes', async () => {
    mockCacheStorage()
    const { server, api } = startApp()
    const variables = { data_source: 'CURRENT' }
    server.parts = { CURRENT: 5 }
    await requestThing(api, { variables })
    await wait(2) // the cache compares times in milliseconds
    server.parts = { CURRENT: 2 }
    server.thing = 'restored brick'
    await requestThing(api, { variables })
    server.isUnreachable = true
    expect(await requestThing(api, { variables })).toEqual({ thing: 'restored brick' })
  })

  it('is deleted when there are too many newer ones, or for another user', async () => {
    const stored = mockCacheStorage()
    const { session, api } = startApp()
    await api.request(GetThing, {})
    for (let id = 0; id < 400; id++) await requestThing(api, { variables: { id } })
    await vi.waitFor(() => expect(stored.size).toBeLessThan(330))
    expect([...stored.keys()].at(-1)).toContain('399')
    await session.switchToAnonymous()
    await requestThing(api)
    await vi.waitFor(() => expect(stored.size).toBe(1))
  })
})

it('does not send a change for the next user if the previous one signs out meanwhile', async () => {
  const { server, session, api } = startApp()
  await api.request(GetThing, {})
  const fetch = server.fetch.getMockImplementation()!
  let requestCount = 0
  server.fetch.mockImplementation(async (url, init) => {
    if (!String(url).endsWith('/graphql')) return fetch(url, init)
    requestCount++
    await session.switchToAnonymous()
    return Response.json({ errors: [{ message: 'No', extensions: { code: server.tokenErrorCode } }] })
  })
  const change = { ...GetThing, text: 'mutation Change { thing }' }
  await expect(api.request(change, {})).rejects.toMatchObject({ kind: 'refused' })
  expect(requestCount).toBe(1)
})

it('sends a request with a rejected token twice at most', async () => {
  const { server, api } = startApp()
  const fetch = server.fetch.getMockImplementation()!
  server.fetch.mockImplementation((url, init) =>
    String(url).endsWith('/graphql')
      ? Promise.resolve(
          Response.json({ errors: [{ message: 'No', extensions: { code: server.tokenErrorCode } }] }),
        )
      : fetch(url, init),
  )
  await expect(api.request(GetThing, {})).rejects.toMatchObject({
    kind: 'refused',
    code: server.tokenErrorCode,
  })
  expect(server.fetch.mock.calls.filter(([url]) => String(url).endsWith('/graphql'))).toHaveLength(2)
})

it.each<[string, () => Response, Partial<ApiError>]>([
  [
    'an error in the response',
    () => Response.json({ data: null, errors: [{ message: 'Gone' }] }),
    { kind: 'refused', message: 'Gone' },
  ],
  [
    'an error with status 400',
    () => Response.json({ errors: [{ message: 'Bad' }] }, { status: 400 }),
    { kind: 'refused', message: 'Bad' },
  ],
  ['an empty response', () => Response.json({}), { kind: 'refused' }],
  ['a web page', () => new Response('<html>', { status: 500 }), { kind: 'refused' }],
  ['a gateway that cannot reach the server', () => new Response('', { status: 502 }), { kind: 'offline' }],
])('reports what went wrong: %s', async (_name, respond, error) => {
  const { server, api } = startApp()
  await api.request(GetThing, {})
  server.fetch.mockImplementation(async () => respond())
  await expect(api.request(GetThing, {})).rejects.toMatchObject(error)
})

describe('a lost request', () => {
  const Change = { ...GetThing, text: 'mutation Change { thing }' }
  const sentChange = ([, init]: Parameters<typeof fetch>) =>
    (JSON.parse(init!.body as string) as { variables: { change: string } }).variables.change
  const networkError = () => Promise.reject(new TypeError('Failed to fetch'))
  const gatewayError = () => Promise.resolve(new Response('', { status: 503 }))
  const noResponse = (_url: unknown, { signal }: RequestInit = {}) =>
    new Promise<Response>((_resolve, reject) => {
      signal?.addEventListener('abort', () => reject(signal.reason as Error))
    })

  it.each([
    ['is retried after a network error', GetThing, [networkError], 'brick', 2],
    ['is retried after an error of the gateway', GetThing, [gatewayError], 'brick', 2],
    ['is retried when no response comes', GetThing, [noResponse], 'brick', 2],
    ['is retried only once', GetThing, [networkError, networkError], 'offline', 2],
    ['is not retried if it changes data', Change, [networkError], 'offline', 1],
    [
      'is retried if the change is idempotent',
      Change,
      [networkError],
      'brick',
      2,
      { retryUnlessChanged: [] },
    ],
  ])('%s', async (_name, operation, failures, outcome, requestCount, options?) => {
    const { server, api } = startApp()
    await api.request(GetThing, {})
    server.paths.length = 0
    server.fetch.mockClear()
    for (const failure of failures) server.fetch.mockImplementationOnce(failure)
    const onRequestEnded = vi.fn()
    api.onRequestEnded = onRequestEnded
    const result = api.request(operation, {}, { timeoutMs: 1500, ...options }).then(
      ({ thing }) => thing,
      ({ kind }: ApiError) => kind,
    )
    expect(await result).toBe(outcome)
    expect(server.fetch).toHaveBeenCalledTimes(requestCount)
    // Only the final result is reported, not the failure before a successful retry.
    expect(onRequestEnded).toHaveBeenCalledOnce()
    expect(onRequestEnded.mock.calls[0]![0]?.kind).toBe(outcome === 'brick' ? undefined : outcome)
  })

  it.each([
    // The newer change is sent again instead.
    [
      'is not retried after a newer change of the same object',
      ['red', 'blue'],
      'offline',
      ['old', 'new', 'new'],
    ],
    [
      'is retried after a newer change of another object',
      ['green'],
      { thing: 'brick' },
      ['old', 'new', 'old'],
    ],
    [
      'is retried after a newer change that is not retried itself',
      undefined,
      { thing: 'brick' },
      ['old', 'new', 'old'],
    ],
  ])('%s', async (_name, newerChange, outcome, sentChanges) => {
    const { server, api } = startApp()
    await api.request(GetThing, {})
    server.fetch.mockClear()
    server.fetch.mockImplementationOnce(networkError)
    const first = api
      .request(Change, { change: 'old' }, { retryUnlessChanged: ['blue', 'white'] })
      .catch(({ kind }: ApiError) => kind)
    await api.request(Change, { change: 'new' }, { retryUnlessChanged: newerChange })
    expect(await first).toEqual(outcome)
    expect(server.fetch.mock.calls.map(sentChange)).toEqual(sentChanges)
  })

  it('does not overwrite a newer change of the same object if it reaches the server last', async () => {
    const { server, api } = startApp()
    await api.request(GetThing, {})
    const respond = server.fetch.getMockImplementation()!
    const received: string[] = []
    let deliverOld = () => {}
    const isDelivered = new Promise<void>((resolve) => (deliverOld = resolve))
    server.fetch.mockImplementation(async (...request) => {
      const change = sentChange(request)
      if (change === 'old') await isDelivered
      received.push(change)
      return respond(...request)
    })
    const changes = ['old', 'new'].map((change) =>
      api.request(Change, { change }, { retryUnlessChanged: ['set'] }),
    )
    await vi.waitFor(() => expect(received).toEqual(['new']))
    deliverOld()
    await Promise.all(changes)
    expect(received).toEqual(['new', 'old', 'new'])
  })

  it('is not retried for the next user of the phone', async () => {
    const { server, session, api } = startApp()
    await api.request(GetThing, {})
    server.fetch.mockImplementationOnce(networkError)
    const change = api.request(Change, {}, { retryUnlessChanged: [] }).catch(({ kind }: ApiError) => kind)
    await session.switchToAnonymous()
    expect(await change).toBe('offline')
  })

  it('for a new token is retried, because the change that needs it would not be', async () => {
    const { server, api } = startApp()
    await api.request(GetThing, {})
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 86_400_000 })
    server.fetch.mockImplementationOnce(networkError)
    const result = await api.request(Change, {}).catch(({ kind }: ApiError) => kind)
    vi.useRealTimers()
    expect(result).toEqual({ thing: 'brick' })
  })

  it('is not retried while the server is unreachable', async () => {
    const { server, api } = startApp()
    await api.request(GetThing, {})
    server.isUnreachable = true
    await api.request(GetThing, {}).catch(() => {})
    server.fetch.mockClear()
    await Promise.allSettled([api.request(GetThing, {}), api.request(GetThing, {})])
    expect(server.fetch).toHaveBeenCalledTimes(2)

    // Once the token has expired, both requests wait for a new one.
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 86_400_000 })
    await Promise.allSettled([api.request(GetThing, {}), api.request(GetThing, {})])
    vi.useRealTimers()
    expect(server.fetch).toHaveBeenCalledTimes(3)
  })
})

it.each([
  ['', (signal: AbortSignal) => signal.reason as Error],
  [' in an older Chrome', () => new DOMException('Aborted', 'AbortError')],
])('ends a request after its timeout, and when the caller aborts it%s', async (_, errorOf) => {
  const { server, api } = startApp()
  await api.request(GetThing, {})
  server.fetch.mockImplementation(
    (_url, init) =>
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
