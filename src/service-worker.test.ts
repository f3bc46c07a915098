import { expect, it, vi } from 'vitest'

it('caches the new files of the languages in use, because a new version may first start offline', async () => {
  const assets = {
    keys: async () => [
      { url: 'https://our.site/assets/de-old.js' },
      { url: 'https://our.site/assets/a.woff2' },
    ],
    addAll: vi.fn(),
  }
  const worker = {
    __WB_MANIFEST: ['de', 'fr'].map((language) => ({ url: `assets/${language}-new.js`, revision: null })),
    __WB_DISABLE_DEV_LOGS: true,
    registration: { scope: 'https://our.site/' },
    location: new URL('https://our.site/service-worker.js'),
    caches: { open: async () => assets },
  }
  const self = Object.assign(new EventTarget(), worker)
  for (const [name, value] of Object.entries({ ...worker, self })) vi.stubGlobal(name, value)
  // Workbox finds the app's page only in a complete list of files.
  vi.doMock('workbox-precaching', () => ({
    cleanupOutdatedCaches: () => {},
    createHandlerBoundToURL: () => () => {},
    precacheAndRoute: (files: unknown) => expect(files).toEqual([]),
  }))
  await import('./service-worker')
  const work: Promise<unknown>[] = []
  const waitUntil = (promise: Promise<unknown>) => void work.push(promise)
  self.dispatchEvent(Object.assign(new Event('install'), { waitUntil }))
  await Promise.all(work)
  expect(assets.addAll).toHaveBeenCalledWith(['assets/de-new.js'])
})
