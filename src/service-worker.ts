import './platform/polyfills'
import { ExpirationPlugin } from 'workbox-expiration'
import {
  cleanupOutdatedCaches,
  createHandlerBoundToURL,
  precacheAndRoute,
  type PrecacheEntry,
} from 'workbox-precaching'
import { NavigationRoute, registerRoute } from 'workbox-routing'
import { CacheFirst } from 'workbox-strategies'
import { toSitePageUrl } from './app/links/site-page-url'
import { sitePages } from './app/links/site-pages'
import { photoCacheNames } from './core/storage/image-cache'
import { notificationOptionsOf } from './platform/notifications'
import type { ProxiedResponse, ProxiedRequest } from './platform/service-worker-fetch'

interface ExtendableEvent extends Event {
  waitUntil(work: Promise<unknown>): void
}

interface WindowClient {
  readonly url: string
  focus(): Promise<WindowClient>
  postMessage(message: unknown): void
}

/**
 * TypeScript's types for service workers conflict with those for pages, so this declares only what is needed.
 */
interface ServiceWorkerScope {
  readonly __WB_MANIFEST: PrecacheEntry[]
  readonly clients: {
    claim(): Promise<void>
    matchAll(options: { type: 'window'; includeUncontrolled: boolean }): Promise<WindowClient[]>
    openWindow(address: string): Promise<WindowClient | null>
  }
  readonly registration: Pick<ServiceWorkerRegistration, 'showNotification'>
  skipWaiting(): Promise<void>
  addEventListener(
    type: 'message',
    listener: (event: ExtendableEvent & MessageEvent<{ type?: string } | ProxiedRequest>) => void,
  ): void
  addEventListener(type: 'install' | 'activate', listener: (event: ExtendableEvent) => void): void
  addEventListener(
    type: 'push',
    listener: (event: ExtendableEvent & { data: { json(): unknown } | null }) => void,
  ): void
  addEventListener(
    type: 'notificationclick',
    listener: (event: ExtendableEvent & { notification: Notification }) => void,
  ): void
}

declare const self: ServiceWorkerScope

const secondsPerDay = 24 * 60 * 60

// oxlint-disable-next-line no-underscore-dangle -- the build looks for this name
const appFiles = self.__WB_MANIFEST
const languageOf = (url: string) => /\/(de|es|fr|ru|zh)-[^/]+\.js$/.exec(url)?.[1]

// Caches the app's own files.
precacheAndRoute(appFiles.filter(({ url }) => !languageOf(url)))
cleanupOutdatedCaches()
registerRoute(
  new NavigationRoute(createHandlerBoundToURL('/index.html'), {
    // Workbox matches both lists against the path and its query, so the path may be followed by a "?".
    allowlist: [/^\/(ideas|posts|export|dev)\//, /^\/[^/?]*\/?(\?|$)/],
    // Usernames may contain dots, so only the endings of the site's own files are left out.
    denylist: [
      new RegExp(`^/(${sitePages.join('|')})(/|\\?|$)`),
      /^\/[^/?]+\.(txt|js|html|webmanifest)(\?|$)/,
    ],
  }),
)

// Languages, fonts and sounds, which are cached when they are first used.
cacheFirst('assets', /^\/assets\//, { maxEntries: 200 })
self.addEventListener('install', (event) => event.waitUntil(cacheUsedLanguages()))

/**
 * Every version has new language files. Caches those of the languages that the previous version has cached,
 * because the first start of this version may be offline.
 */
async function cacheUsedLanguages(): Promise<void> {
  const assets = await caches.open('assets')
  const usedLanguages = (await assets.keys()).map(({ url }) => languageOf(url))
  const files = appFiles.map(({ url }) => url)
  await assets.addAll(files.filter((url) => languageOf(url) && usedLanguages.includes(languageOf(url))))
}

cacheFirst(photoCacheNames.scans, /^\/pictures\/scans\//, {
  maxEntries: 99_999,
  maxAgeSeconds: 365 * secondsPerDay,
})
cacheFirst('partsCacheKey', /^\/pictures\/parts\//, {
  maxEntries: 99_999,
  maxAgeSeconds: 1000 * secondsPerDay,
})
// Unfinished builds can be continued offline, however long ago they were begun.
cacheFirst(
  'stepsCacheKey',
  /^\/pictures\/steps\//,
  { maxEntries: 1000, maxAgeSeconds: 1000 * secondsPerDay },
  // Older versions cached these pictures together with all others.
  {
    async cachedResponseWillBeUsed({ cachedResponse, cacheName, request }) {
      if (cachedResponse) return cachedResponse
      const olderResponse = await caches.match(request)
      // If the storage is full, the picture stays in the old cache.
      const copy = olderResponse?.clone()
      if (copy) await (await caches.open(cacheName)).put(request, copy).catch(() => {})
      return olderResponse
    },
  },
)
cacheFirst(photoCacheNames.others, /^\/pictures\//, { maxEntries: 1000, maxAgeSeconds: 30 * secondsPerDay })

type Plugins = NonNullable<NonNullable<ConstructorParameters<typeof CacheFirst>[0]>['plugins']>

function cacheFirst(
  cacheName: string,
  path: RegExp,
  limits: ConstructorParameters<typeof ExpirationPlugin>[0],
  ...otherPlugins: Plugins
): void {
  const plugins = [new ExpirationPlugin({ ...limits, purgeOnQuotaError: true }), ...otherPlugins]
  registerRoute(({ url }) => path.test(url.pathname), new CacheFirst({ cacheName, plugins }))
}

self.addEventListener('activate', (event) => event.waitUntil(self.clients.claim()))

self.addEventListener('message', (event) => {
  const { data } = event
  // The page sends this message to a new service worker when a reload would lose nothing.
  if (data.type === 'take-over') void self.skipWaiting()
  if ('request' in data)
    event.waitUntil(forwardRequest(data).then((response) => event.ports[0]!.postMessage(response)))
})

async function forwardRequest({ address, request }: ProxiedRequest): Promise<ProxiedResponse> {
  try {
    const response = await fetch(address, request)
    return { status: response.status, headers: [...response.headers], body: await response.text() }
  } catch {
    return null
  }
}

// Our server sends these messages through the browser's push service.
self.addEventListener('push', (event) => {
  const message = event.data?.json() as
    | { notification: { title: string; body: string }; data: Readonly<Record<string, string>> }
    | undefined
  if (!message) return
  const { notification, data } = message
  event.waitUntil(
    self.registration.showNotification(notification.title, notificationOptionsOf({ ...notification, data })),
  )
})

self.addEventListener('notificationclick', (event) => {
  const { notification } = event
  notification.close()
  event.waitUntil(handleTap((notification.data ?? {}) as NotificationData))
})

type NotificationData = Readonly<Record<string, string | undefined>>

/**
 * Called when the user taps a notification. Opens an external address, or else shows the app. The app's page
 * can't open the address itself, because browsers block new windows until the user has touched the page.
 */
async function handleTap({ click_link, universal_link = '', ...rest }: NotificationData): Promise<void> {
  const externalUrl =
    click_link ?? toSitePageUrl(universal_link, import.meta.env.VITE_SERVER || location.origin) ?? ''
  const hasOpenedWindow =
    /^https?:/.test(externalUrl) &&
    (await self.clients.openWindow(externalUrl).then(
      () => true,
      () => false,
    ))
  const windows = await self.clients.matchAll({ type: 'window', includeUncontrolled: true })
  // The app's window that was focused last. Skips windows with a page that the server renders, such as the
  // survey, because such pages ignore the message.
  const appWindow = windows.find(({ url }) => !toSitePageUrl(url, location.origin))
  const page = hasOpenedWindow ? appWindow : await (appWindow?.focus() ?? self.clients.openWindow('/'))
  const data = hasOpenedWindow ? rest : { ...rest, ...(click_link && { click_link }), universal_link }
  page?.postMessage({ type: 'notification-tapped', data })
}
