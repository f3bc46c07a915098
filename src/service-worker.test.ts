import { beforeEach, expect, it, vi } from 'vitest'

beforeEach(() => void vi.resetModules())

/** Starts the service worker. `files`: the app's own files. Returns the function that sends it an event. */
async function startWorker(
  files: readonly string[],
  precacheAndRoute: (files: unknown) => void,
  caches = {},
) {
  const worker = {
    __WB_MANIFEST: files.map((url) => ({ url, revision: null })),
    __WB_DISABLE_DEV_LOGS: true,
    registration: { scope: 'https://our.site/' },
    location: new URL('https://our.site/service-worker.js'),
    caches,
  }
  const self = Object.assign(new EventTarget(), worker)
  for (const [name, value] of Object.entries({ ...worker, self })) vi.stubGlobal(name, value)
  // Workbox finds the app's page only in a complete list of files.
  vi.doMock('workbox-precaching', () => ({
    cleanupOutdatedCaches: () => {},
    createHandlerBoundToURL: () => async () => new Response('app'),
    precacheAndRoute,
  }))
  await import('./service-worker')
  return (type: string, event: object) => void self.dispatchEvent(Object.assign(new Event(type), event))
}

it('caches the new files of the languages in use, because a new version may first start offline', async () => {
  const assets = {
    keys: async () => [
      { url: 'https://our.site/assets/de-old.js' },
      { url: 'https://our.site/assets/a.woff2' },
    ],
    addAll: vi.fn(),
  }
  const dispatch = await startWorker(
    ['assets/de-new.js', 'assets/fr-new.js'],
    (files) => expect(files).toEqual([]),
    { open: async () => assets },
  )
  const work: Promise<unknown>[] = []
  dispatch('install', { waitUntil: (promise: Promise<unknown>) => void work.push(promise) })
  await Promise.all(work)
  expect(assets.addAll).toHaveBeenCalledWith(['assets/de-new.js'])
})

it('opens links to the app offline, also those with dots or slashes in the query or dots in the username', async () => {
  const dispatch = await startWorker([], () => {})
  const opensApp = (address: string) => {
    const request = new Request(`https://our.site${address}`)
    Object.defineProperty(request, 'mode', { value: 'navigate' })
    const respondWith = vi.fn()
    dispatch('fetch', { request, respondWith })
    return respondWith.mock.calls.length > 0
  }
  const appLinks = [
    '/',
    '/?deep_link_value=/ideas/7',
    '/ideas/7?from=mail.net',
    '/ann.b',
    '/ann?from=mail.net',
  ]
  const otherLinks = ['/survey?from=mail.net', '/licences.txt', '/auth/google/callback?code=a', '/offer/7']
  expect([...appLinks, ...otherLinks].filter(opensApp)).toEqual(appLinks)
})
