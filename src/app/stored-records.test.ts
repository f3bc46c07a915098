import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { ResponseCache } from '../core/api/response-cache'
import { GetJsonConfig } from '../core/api/operations.generated'
import { toIdeaSummary } from '../core/models/idea'
import type { PuzzleItem } from '../core/models/puzzle'
import { BackHandlers } from '../core/navigation/back-handlers'
import { BrowserHistory } from '../core/navigation/browser-history'
import { PageNavigator } from '../core/navigation/page-navigator'
import type { PageArguments } from '../core/navigation/route'
import { Session } from '../core/session/session'
import { RemoteConfigService } from '../core/settings/remote-config'
import { SettingsBloc } from '../core/settings/settings-bloc'
import { testServices } from '../core/testing'
import { GetPocketInstructionPage } from '../features/ideas'
import { loadIdeasFilters, saveIdeasFilters } from '../features/ideas/filters/filters'
import { fetchInstructions } from '../features/instructions/api'
import { IdeaProgressService } from '../features/instructions/progress/idea-progress-service'
import { UserPartsData } from '../features/parts-source/operations.generated'
import { UserPartsDataBloc } from '../features/parts-source/user-parts-bloc'
import { pendingPhotos } from '../features/photo'
import { FirstRunBloc } from '../features/onboarding/first-run/first-run-bloc'
import { brickServices } from '../features/pile/bricks/testing'
import { ReviewAnalytics } from '../features/pile/review/review-analytics'
import { ReviewBloc } from '../features/pile/review/review-bloc'
import {
  clientHintsText,
  createHints,
  withTileOpened,
  withHintUsed,
} from '../features/puzzles/play/puzzle-hints'
import { CountDraftIdeas, CountDraftPuzzles, SaveScanDraft } from '../features/scanner/operations.generated'
import { ScanAnalytics } from '../features/scanner/scan/scan-analytics'
import { ScannerBloc } from '../features/scanner/scan/scanner-bloc'
import { updateNow } from '../platform/app-update'
import { onNotificationTapped } from '../platform/notifications'
import { fetchThroughServiceWorker } from '../platform/service-worker-fetch'

interface Records {
  readonly preferences: Readonly<Record<string, unknown>>
  /** Keys of the preferences that only hold a number, a text or a boolean. Their values are not recorded. */
  readonly keys: readonly string[]
  /** Records in IndexedDB by database, store and key. */
  readonly database: Readonly<Record<string, unknown>>
  /** Cached responses by cache name and address. */
  readonly caches: Readonly<Record<string, CachedRecord>>
  readonly historyEntry: unknown
  /** The app stores this record on the server, which doesn't read it. */
  readonly puzzleHints: unknown
  readonly messages: Readonly<Record<'passOn' | 'response' | 'takeOver' | 'tapped' | 'push', unknown>>
}

interface CachedRecord {
  readonly headers: Record<string, string>
  readonly body: unknown
}

/**
 * Records that released versions have stored on phones, and messages between their pages and service workers.
 * They are in a JSON file, which renaming tools don't change. If a test fails after a renaming, undo the
 * renaming: otherwise, phones would lose their data. New members may be added to the file.
 */
const records = JSON.parse(readFileSync(join(import.meta.dirname, 'stored-records.json'), 'utf8')) as Records

const now = '2026-01-02T03:04:05.000Z'

const database = vi.hoisted(() => new Map<string, unknown>())
vi.mock('idb', () => ({
  openDB: async (name: string) => {
    const get = async (store: string, key: string) => structuredClone(database.get(`${name} ${store} ${key}`))
    const put = async (store: string, value: unknown, key: string) =>
      void database.set(`${name} ${store} ${key}`, structuredClone(value))
    const transaction = (store: string) => ({
      store: {
        get: (key: string) => get(store, key),
        put: (value: unknown, key: string) => put(store, value, key),
      },
      done: Promise.resolve(),
    })
    return { get, put, transaction }
  },
}))

/** Cached responses by cache name and address. */
const cached = new Map<string, Response>()
const caches = {
  has: async (name: string) => [...cached.keys()].some((key) => key.startsWith(`${name} /`)),
  open: async (name: string) => {
    const keyOf = (address: string) => `${name} ${address.replace('https://our.site', '')}`
    return {
      match: async (address: string) => cached.get(keyOf(address))?.clone(),
      put: async (address: string, response: Response) => void cached.set(keyOf(address), response),
      delete: async (address: string) => cached.delete(keyOf(address)),
      keys: async () =>
        [...cached.keys()]
          .filter((key) => key.startsWith(`${name} /`))
          .map((key) => ({ url: `https://our.site${key.slice(name.length + 1)}` })),
    }
  },
}

beforeEach(() => {
  vi.useFakeTimers({ now: new Date(now) })
  vi.stubGlobal('caches', caches)
  vi.stubGlobal('matchMedia', () => ({ matches: false }))
  vi.stubGlobal('navigator', { userAgent: 'phone', languages: ['en'] })
  database.clear()
  cached.clear()
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

/** Returns the services of a phone on which a released version has stored these preferences. */
const phoneWith = (...keys: string[]) =>
  testServices(Object.fromEntries(keys.map((key) => [key, JSON.stringify(records.preferences[key])])))

function expectStored({ storedPreferences }: ReturnType<typeof testServices>, ...keys: string[]): void {
  for (const key of keys)
    expect(JSON.parse(storedPreferences.get(key) ?? 'null')).toEqual(records.preferences[key])
}

it('keeps the user, and an unfinished sign-in', async () => {
  const services = testServices()
  let response: object = { uid: 'ann', token: 'a', refresh_token: 'ra', expires_in: 60 }
  const request = vi.fn(async (_address: unknown, _options?: RequestInit) => Response.json(response))
  const session = new Session('', services.preferences, request)
  const send = async (token: string) => token
  await session.withToken(send)
  vi.setSystemTime(Date.now() + 60_000)
  response = { uid: 'ben', token: 'b', refresh_token: 'rb', expires_in: 60 }
  await session.withToken(send)
  const account = { provider: 'google', email: 'cleo@mail.net' }
  response = { uid: 'cleo', token: 'c', refresh_token: 'rc', expires_in: 60, ...account }
  await session.signIn('code', 'verifier')
  expectStored(services, 'nextSession')
  await session.completeSignIn(async () => {})
  expectStored(services, 'session')

  const later = new Session('', phoneWith('session', 'nextSession').preferences, request)
  expect([later.uid, later.provider, later.email, later.hasPendingSignIn]).toEqual([
    'ben',
    'google',
    'cleo@mail.net',
    true,
  ])
  expect(await later.withToken(send)).toBe('b')
  vi.setSystemTime(Date.now() + 60_000)
  await later.withToken(send, (token) => token === 'b')
  expect(request.mock.lastCall?.[1]?.body).toBe('{"refresh_token":"rb"}')
})

it('shows cached responses with the changes made since', async () => {
  const query = {
    name: 'GetIdea',
    text: 'query GetIdea',
    uid: 'ann',
    language: 'en',
    variables: { id: '7' },
    isIndependentOfParts: false,
    sentAt: Date.now(),
  }
  const services = testServices()
  const responseCache = new ResponseCache(services.preferences)
  responseCache.updatePartsVersions('ann', { CURRENT: 3 }, Date.now())
  await responseCache.write(query, { idea: { id: '7', in_favorite: false } }, { CURRENT: 3 })
  responseCache.patch('ann', { id: '7', in_favorite: true })
  expectStored(services, 'newsSinceAnswers')
  await expectCached('answers')

  const later = new ResponseCache(phoneWith('newsSinceAnswers').preferences)
  expect(await later.read(query)).toEqual({ idea: { id: '7', in_favorite: true } })
})

/**
 * Compares the cache with the records. Then replaces its content with the records, so that the test reads
 * what a released version has stored.
 */
async function expectCached(cacheName: string): Promise<void> {
  const isInCache = (key: string) => key.startsWith(`${cacheName} `)
  const written: Record<string, CachedRecord> = {}
  for (const [key, response] of cached) {
    const headers = Object.fromEntries(response.headers)
    const text = await response.text()
    written[key] = { headers, body: text.startsWith('{') ? JSON.parse(text) : text }
  }
  const expected = Object.entries(records.caches).filter(([key]) => isInCache(key))
  expect(written).toEqual(Object.fromEntries(expected))
  for (const [key, { headers, body }] of expected)
    cached.set(key, new Response(typeof body === 'string' ? body : JSON.stringify(body), { headers }))
}

it('continues a review at its last step', () => {
  const open = (services: ReturnType<typeof testServices>) =>
    new ReviewBloc(
      { ...services, ...brickServices(services) },
      new ReviewAnalytics(services.analytics, true),
      'pocket',
      { scan: { id: 'pocket', scanNumber: 1, verifiedParts: 0, imageUrl: '' }, parts: [] },
    )
  const services = testServices()
  open(services).stepChanged('colorize')
  expectStored(services, 'scanEditLeftAtKey')
  expect(open(phoneWith('scanEditLeftAtKey')).state.step).toBe('colorize')
})

it('keeps filters and hints', () => {
  const services = testServices()
  saveIdeasFilters('multiscan', { matchFilter: 'essentialParts', size: 'LARGE' }, services.preferences)
  new SettingsBloc(services, ['en']).dismissPuzzleTooltip('puzzleMap')
  expectStored(services, 'ideasFeedSetup', 'builderTooltipCacheKey')

  const later = phoneWith('ideasFeedSetup', 'builderTooltipCacheKey')
  const { matchFilter, size } = loadIdeasFilters('multiscan', later.preferences)
  const { puzzleMap, puzzleItem } = new SettingsBloc(later, ['en']).state.puzzleTooltips
  expect([matchFilter, size, puzzleMap, puzzleItem]).toEqual(['essentialParts', 'LARGE', false, true])
})

it('continues the first run', () => {
  const services = phoneWith('firstRunStepKey', 'firstRunGenresKey')
  const remoteConfig = new RemoteConfigService({} as never, services.preferences)
  const { step, genres } = new FirstRunBloc({
    ...services,
    remoteConfig,
    settings: {} as never,
    userParts: {} as never,
  }).state
  expect([step, genres]).toEqual([2, records.preferences['firstRunGenresKey']])
})

it('shows the bricks of the last visit', async () => {
  const services = testServices()
  const media = { image_preview: { url: '/pile.webp' } }
  services.mockOperation(UserPartsData, () => ({
    user_parts_data: {
      current_scan: { brick_count: 12, scan_date: now, is_demo: true, last_change: 3, media },
      user_sets: { total_brick_count: 5, total_set_count: 1, last_change: 4, items: [{ media }] },
      multiscan: {
        total_brick_count: 9,
        total_scan_count: 1,
        last_change: 5,
        verified_part_count: 6,
        items: [{ media, scan_number: 7 }],
      },
    },
  }))
  const parts = new UserPartsDataBloc(services)
  await parts.load()
  expectStored(services, 'lastPartsKey')
  expect(new UserPartsDataBloc(phoneWith('lastPartsKey')).state.data).toEqual(parts.state.data)
})

it('continues instructions, even without the server', async () => {
  const services = testServices()
  const auth = { state: { userId: 'ann' } }
  const progress = new IdeaProgressService({ ...services, auth })
  await progress.getOrCreateIdeaProgress('7', 2)
  const place = { ideaId: '7', pageIndex: 1, partKey: '3001' }
  await progress.togglePickedBrick(place, 'a', true)
  await progress.toggleReplacementBrick(place, 'b', '3002', true)
  const turned = progress.pageTurned('7', 1)
  expectStored(services, 'turnedPage')
  await turned

  const media = { main_image: { url: '/duck.webp', width: 300, height: 200 } }
  const part = {
    part_num: '3001',
    name: 'Brick 2 x 4',
    quantity: 2,
    user_quantity: 1,
    pin_size: '2 x 4',
    media,
    color_name: 'Reds',
    other_colors: [{ color_name: 'Blues', media }],
    category: { name: 'Bricks', group: 'Basic' },
  }
  services.mockOperation(GetPocketInstructionPage, () => ({
    pom_buildable_instruction: { pages: { edges: [{ node: { media, parts: [part] } }] } },
  }))
  const { pages } = await fetchInstructions(services.api, '7')
  const duck = { id: '7', name: 'Duck', type: 'pom_set', media, parts: [part], tags: [{ content: 'animal' }] }
  const user = { id: 'ben', username: 'Ben' }
  for (const idea of [
    { ...duck, __typename: 'POMMoc', id: '8', user, notes: 'Mind the beak' },
    { ...duck, __typename: 'POMSet', set_num: '123-1', child_buildables: [{ ...duck, id: '9' }] },
  ])
    await progress.cacheInstructions({ idea: toIdeaSummary(idea as never), pages })
  const builds = await progress.cachedInstructions()
  expect(Object.fromEntries(database)).toEqual(records.database)

  for (const [key, record] of Object.entries(records.database)) database.set(key, record)
  const later = new IdeaProgressService({ ...phoneWith('turnedPage'), auth })
  expect((await later.lastViewedPage('7'))?.page).toBe(1)
  expect(await later.cachedInstructions()).toEqual(builds)
})

it('continues a scan', async () => {
  const services = testServices()
  services.mockOperation(GetJsonConfig, () => ({ json_config: null }))
  const box = { left: 0.1, top: 0.2, right: 0.3, bottom: 0.4 }
  const media = { main_image: { url: '/brick.webp' }, image_preview: { url: '/pile.webp' } }
  const part = {
    part_id: 'a',
    scan_id: 'pile',
    part_num: '3001',
    part: { name: 'Brick 2 x 4', media, pin_size: '2 x 4', category: { name: 'Bricks', group: 'Basic' } },
    bbox: box,
    crop: box,
    score: 0.9,
    is_available: true,
    color_name: 'Reds',
    color: [200, 0, 0],
    is_transparent: false,
    suggested_classes: ['3002'],
  }
  services.mockOperation(SaveScanDraft, () => ({
    save_scan_draft: { scan: { scan_id: 'pile', scan_date: now, media }, parts: [part] },
  }))
  services.mockOperation(CountDraftIdeas, () => ({ rbr_stavlin_snb: { totalCount: 15 } }))
  services.mockOperation(CountDraftPuzzles, () => ({ rbr_stavlin_puzzles_feed: { unsolved_count: 3 } }))
  const open = () => {
    const remoteConfig = new RemoteConfigService({} as never, services.preferences)
    const report = new ScanAnalytics(services.analytics, 'quick_play_workshop')
    return new ScannerBloc(
      {
        ...services,
        auth: { state: { userId: 'ann' } } as never,
        remoteConfig,
        scans: {} as never,
        userParts: {} as never,
      },
      report,
      'single',
    )
  }
  const scanner = open()
  await scanner.scanPhotoSubmitted({ blob: new Blob(['pile']), isDemo: false, isFromFile: false, tilt: null })
  void scanner.revealStarted()
  await vi.advanceTimersByTimeAsync(30_000)
  await expectCached('draft')

  const later = open()
  await later.draftRequested(false)
  expect(later.state).toEqual({ ...scanner.state, needsWarning: false })
})

/** Arguments of all pages, as the browser's history can store them. */
const pages = {
  '/scanner': { mode: 'single', source: 'idea', forceHowTo: true, isDemo: true },
  '/ideasSearch': { setsOnly: true },
  '/ideaDetail': { id: '7', source: 'idea', fromCollectionSets: true },
  '/ideas_crafts_screen': { ideaId: '7' },
  '/builder': { ideaId: '7', source: 'idea', partsSource: 'single' },
  '/scan': { scanId: 'pile' },
  '/scanEdit': { scanId: 'pile', isNew: true },
  '/pocketEditSuccess': { scanId: 'pile' },
  '/partScreen': { partNumber: '3001', count: 2 },
  '/collection_theme': { id: '5', name: 'Castle' },
  '/puzzleScreen': { id: '3', isFirst: true },
  '/takePuzzlePhotoScreen': { puzzleId: '3' },
  '/takeCraftPhotoScreen': { ideaId: '7', ideaName: 'Duck', ideaImageUrl: '/duck.webp' },
  '/photoDetailedScreen': { id: '4' },
  '/photoFullScreen': { postId: '4', imageUrl: '/duck.webp', name: 'Duck' },
  '/followingScreen': { userId: 'ben', username: 'Ben', kind: 'followers' },
  '/userProfileScreen': { source: 'idea', userId: 'ben', username: 'Ben' },
} satisfies Partial<PageArguments>

it('reopens the pages from the browser history', async () => {
  const open = (state: unknown) => {
    const opened: [string, unknown][] = []
    const routeOf = (name: string) => ({
      load: async () => ({
        name,
        page: () => null,
        open: (_services: unknown, args: unknown) => {
          opened.push([name, args])
          return {}
        },
      }),
    })
    const root = { name: '/workshop', args: {} }
    const navigator = new PageNavigator(
      {
        routes: Object.fromEntries([root.name, ...Object.keys(pages)].map((name) => [name, routeOf(name)])),
        roots: { workshop: root, ideas: root, puzzles: root, network: root, profile: root },
        services: () => undefined,
        backHandlers: new BackHandlers(),
      },
      'workshop',
    )
    const entries = [state]
    const history = {
      state,
      replaceState: (entry: unknown) => void entries.splice(-1, 1, entry),
      pushState: (entry: unknown) => void entries.push(entry),
    }
    const window = Object.assign(new EventTarget(), { history })
    const browserHistory = new BrowserHistory(navigator, window as never)
    browserHistory.start()
    return { navigator, browserHistory, window, entries, opened }
  }
  const { navigator, browserHistory, window, entries } = open(null)
  window.dispatchEvent(new Event('click'))
  for (const [name, args] of Object.entries(pages)) void navigator.push(name as never, args as never)
  browserHistory.scheduleSync()
  await vi.advanceTimersByTimeAsync(10)
  // Page ids contain the app's start time, which differs from the recorded one.
  const written = JSON.stringify(entries.at(-1)).replaceAll(/"id":"\w+-(\d+)"/g, '"id":"page-$1"')
  expect(JSON.parse(written)).toEqual(records.historyEntry)

  const later = open(records.historyEntry)
  for (const page of later.navigator.state.pages.workshop) await page.load()
  expect(later.opened.slice(1)).toEqual(Object.entries(pages))
})

it('finds a photo that has not been posted yet, and the hash of a discarded one', async () => {
  const args = pages['/takeCraftPhotoScreen']
  await pendingPhotos.save('ann idea 7', new Blob(['duck']), { name: '/takeCraftPhotoScreen', args })
  await pendingPhotos.save('ann idea 8', new Blob(['owl']))
  await pendingPhotos.discard('ann idea 8')
  await expectCached('photos-to-post')
  const { key, photo, page } = (await pendingPhotos.findByUser('ann'))!
  expect([key, await photo.text(), page.name, page.args]).toEqual([
    'ann idea 7',
    'duck',
    '/takeCraftPhotoScreen',
    args,
  ])
  expect(await pendingPhotos.findDiscarded('ann')).toMatchObject([
    { ideaId: '8', hash: 'EPcSe5gLCwbvFXdJ-KAsyhxgbSJkJyncstJNu_K_MN8' },
  ])
})

it('restores the opened hints of a puzzle', () => {
  const config = {
    TITLE: { timeInterval: 0, maxItems: 0 },
    SILHOUETTE: { timeInterval: 30, maxItems: 0 },
    BITS: { timeInterval: 30, maxItems: 2 },
  }
  const puzzle = { name: 'Duck', imageUrl: '/duck.webp' } as PuzzleItem
  const hints = withTileOpened(withHintUsed(createHints(puzzle, '', config), 'SILHOUETTE'), 5)
  expect(JSON.parse(clientHintsText(hints))).toEqual(records.puzzleHints)
  expect(createHints(puzzle, JSON.stringify(records.puzzleHints), config)).toEqual(hints)
})

it('lets a page work with a service worker of another version', async () => {
  const { messages } = records
  const sent: unknown[] = []
  const worker = {
    state: 'installed',
    postMessage: (message: unknown, [port]: readonly MessagePort[] = []) => {
      sent.push(message)
      port?.postMessage(messages.response)
    },
  }
  const registration = { waiting: worker, update: async () => {} }
  const serviceWorker = Object.assign(new EventTarget(), {
    controller: worker,
    getRegistration: async () => registration,
  })
  vi.stubGlobal('navigator', { serviceWorker })
  const response = await fetchThroughServiceWorker('/graphql', {
    method: 'POST',
    headers: { 'X-Name': 'a' },
    body: 'query',
  })
  expect([response.status, response.headers.get('X-Name'), await response.text()]).toEqual([201, 'b', 'data'])
  await updateNow()
  expect(sent).toEqual([messages.passOn, messages.takeOver])
  const tapped = vi.fn()
  onNotificationTapped(tapped)
  serviceWorker.dispatchEvent(Object.assign(new Event('message'), { data: messages.tapped }))
  expect(tapped).toHaveBeenCalledWith({ universal_link: '/ideas/7' })
})

it('lets the service worker work with a page and a server of another version', async () => {
  const { messages } = records
  const sent: unknown[] = []
  const page = { postMessage: (message: unknown) => void sent.push(message) }
  const request = vi.fn(async () => new Response('data', { status: 201, headers: { 'X-Name': 'b' } }))
  const worker = {
    __WB_MANIFEST: [{ url: '/index.html', revision: '1' }],
    __WB_DISABLE_DEV_LOGS: true,
    clients: { matchAll: async () => [], openWindow: async () => page },
    registration: { scope: 'https://our.site/', showNotification: vi.fn() },
    location: new URL('https://our.site/service-worker.js'),
    skipWaiting: vi.fn(),
    fetch: request,
  }
  const self = Object.assign(new EventTarget(), worker)
  for (const [name, value] of Object.entries({ ...worker, self })) vi.stubGlobal(name, value)
  await import('../service-worker')
  const dispatch = async (type: string, event: object) => {
    const work: Promise<unknown>[] = []
    const waitUntil = (promise: Promise<unknown>) => void work.push(promise)
    self.dispatchEvent(Object.assign(new Event(type), event, { waitUntil }))
    await Promise.all(work)
  }

  await dispatch('message', { data: messages.passOn, ports: [page] })
  expect(request.mock.lastCall).toEqual([
    '/graphql',
    { method: 'POST', headers: { 'x-name': 'a' }, body: 'query' },
  ])
  await dispatch('message', { data: messages.takeOver })
  expect(worker.skipWaiting).toHaveBeenCalledOnce()
  await dispatch('push', { data: { json: () => messages.push } })
  const data = { universal_link: '/ideas/7' }
  const shown = expect.objectContaining({ body: 'Ben likes it', data }) as unknown
  expect(worker.registration.showNotification).toHaveBeenCalledWith('Duck', shown)
  await dispatch('notificationclick', { notification: { data, close: () => {} } })
  expect(sent).toEqual([messages.response, messages.tapped])
})

it('knows the keys of all preferences', () => {
  const folder = join(import.meta.dirname, '..')
  const code = readdirSync(folder, { recursive: true, encoding: 'utf8' })
    .filter((file) => /\.tsx?$/.test(file) && !file.includes('.test.'))
    .map((file) => readFileSync(join(folder, file), 'utf8'))
    .join('\n')
  expect(records.keys.filter((key) => !new RegExp(`['"\`]${key}['"\`$]`).test(code))).toEqual([])
})
