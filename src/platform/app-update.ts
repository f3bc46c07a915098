import { getServiceWorkerRegistration } from './notifications'

const updateCheckIntervalMs = 3_600_000

let isActivatingWorker = false

/**
 * Registers the service worker, which lets the app work offline. A new version takes over while the app is
 * hidden and `canReload` returns true, otherwise at the next start.
 */
export async function watchForUpdates(canReload: () => boolean): Promise<void> {
  if (!import.meta.env.PROD || !('serviceWorker' in navigator)) return
  // Rejects if the browser blocks site data. The app then works only online.
  const registration = await navigator.serviceWorker.register('/service-worker.js').catch(() => undefined)
  if (!registration) return
  if (!navigator.serviceWorker.controller)
    navigator.serviceWorker.addEventListener('controllerchange', warmServiceWorkerCache, { once: true })
  let lastCheckAt = Date.now()
  document.addEventListener('visibilitychange', () => {
    if (document.visibilityState === 'hidden') {
      if (registration.waiting && canReload()) activateWorker(registration.waiting)
    } else if (Date.now() - lastCheckAt > updateCheckIntervalMs) {
      lastCheckAt = Date.now()
      // Rejects while offline.
      registration.update().catch(() => undefined)
    }
  })
}

/**
 * On the first visit, the page loads its language and fonts before the service worker controls it, so the
 * worker hasn't cached them for offline use. This requests them again; the browser's HTTP cache responds.
 */
function warmServiceWorkerCache(): void {
  for (const { name } of performance.getEntriesByType('resource'))
    if (/\/assets\/.+\.(js|woff2)$/.test(name)) fetch(name).catch(() => {})
}

/** Reloads the app in the newest version. Returns false if that version could not be installed. */
export async function updateNow(beforeReload: () => void | Promise<void> = () => {}): Promise<boolean> {
  const registration = await getServiceWorkerRegistration()
  await registration?.update().catch(() => undefined)
  const worker = registration?.installing ?? registration?.waiting
  if (worker?.state === 'installing')
    await new Promise((resolve) => worker.addEventListener('statechange', resolve, { once: true }))
  if (worker?.state === 'redundant') return false
  await beforeReload()
  if (worker?.state === 'installed') activateWorker(worker)
  else location.reload()
  return true
}

let hasChunkError = false

/**
 * Call this when a lazily loaded file is missing, as after an update of the server. Reloads the app in the
 * server's version and returns true. Returns false if the app is up to date, or if the server is unreachable.
 */
export async function updateAfterChunkError(beforeReload?: () => void | Promise<void>): Promise<boolean> {
  // If an import fails, for example while offline, Firefox doesn't request the file again until the page
  // reloads. So after a second error, the app reloads even if there is no new version.
  const hasFailedBefore = hasChunkError
  hasChunkError = true
  return updateIfOutdated(beforeReload, hasFailedBefore)
}

async function updateIfOutdated(
  beforeReload?: () => void | Promise<void>,
  allowSameVersion = false,
): Promise<boolean> {
  // `hasBeenActive` is false after a reload, until the user touches the app. Without this check, an error that
  // persists would reload the app endlessly.
  if (!navigator.userActivation?.hasBeenActive) return false
  const script = await fetchLatestScriptPath()
  const isSameVersion = document.querySelector(`script[src$="${script}"]`)
  if (!script || (isSameVersion && !allowSameVersion)) return false
  return updateNow(beforeReload)
}

/** Open dialogs, focused inputs and unsent photos, whose content a reload would lose. */
const unsavedWorkSelector = '[aria-modal], input:focus, textarea:focus, [data-unsaved]'
let isUpdateScheduled = false

/**
 * Call this when the server rejects a GraphQL operation as unknown. Reloads the app in the server's version
 * as soon as the user has no unsaved work.
 */
export async function updateWhenIdle(): Promise<void> {
  if (isUpdateScheduled) return
  isUpdateScheduled = true
  await updateIfOutdated(async () => {
    while (document.querySelector(unsavedWorkSelector))
      await new Promise((resolve) => setTimeout(resolve, 500))
  })
  isUpdateScheduled = false
}

/** Returns the path of the app's main script on the server. Every version of the app has a different path. */
async function fetchLatestScriptPath(): Promise<string | undefined> {
  // The query prevents the service worker from responding with its cached page.
  const page = await fetch('/?newest', { cache: 'no-store', signal: AbortSignal.timeout(5_000) }).then(
    (response) => response.text(),
    () => '',
  )
  return /\/assets\/index-[\w-]+\.js/.exec(page)?.[0]
}

function activateWorker(worker: ServiceWorker): void {
  if (isActivatingWorker) return
  isActivatingWorker = true
  navigator.serviceWorker.addEventListener('controllerchange', () => location.reload(), { once: true })
  worker.postMessage({ type: 'take-over' })
}
