import { getServiceWorkerRegistration } from './notifications'

const updateCheckIntervalMs = 3_600_000

let isActivatingWorker = false

/**
 * Lets the app work offline, and brings in new versions. One that has arrived takes over while nobody looks and
 * nothing is lost by it; else at the next start.
 */
export async function watchForUpdates(canReload: () => boolean): Promise<void> {
  if (!import.meta.env.PROD || !('serviceWorker' in navigator)) return
  // Refused where the browser may keep nothing: then the app needs the network.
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
      // Offline there is nothing new.
      registration.update().catch(() => undefined)
    }
  })
}

/**
 * The first visit begins without the worker: it hasn't seen the language and its letters, and couldn't give them without
 * the network. So they are asked for again, which the browser's own memory answers.
 */
function warmServiceWorkerCache(): void {
  for (const { name } of performance.getEntriesByType('resource'))
    if (/\/assets\/.+\.(js|woff2)$/.test(name)) fetch(name).catch(() => {})
}

/**
 * Right now, because this version may not be used any longer. Gives false when the new one could not be had. `prepare`
 * does what has to be done before this one is left.
 */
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
 * To be called when a file could not be loaded that comes late, as the server has those of its own version only. Goes on
 * in that version, where the user is, and gives true; false when it is this one, or the server is away.
 */
export async function updateAfterChunkError(beforeReload?: () => void | Promise<void>): Promise<boolean> {
  // Firefox asks only once for a file, also when that was without a network: then this version has to begin anew.
  const hasFailedBefore = hasChunkError
  hasChunkError = true
  return updateIfOutdated(beforeReload, hasFailedBefore)
}

async function updateIfOutdated(
  beforeReload?: () => void | Promise<void>,
  allowSameVersion = false,
): Promise<boolean> {
  // Once for each time that somebody has touched the app: whatever fails again must not start it for ever.
  if (!navigator.userActivation?.hasBeenActive) return false
  const script = await fetchLatestScriptPath()
  const isSameVersion = document.querySelector(`script[src$="${script}"]`)
  if (!script || (isSameVersion && !allowSameVersion)) return false
  return updateNow(beforeReload)
}

/** What would be lost with the page: what somebody writes or chooses just now, and a photo that isn't sent yet. */
const unsavedWorkSelector = '[aria-modal], input:focus, textarea:focus, [data-unsaved]'
let isUpdateScheduled = false

/** To be called when the server doesn't know a question, which may have been asked while the user does something else. */
export async function updateWhenIdle(): Promise<void> {
  if (isUpdateScheduled) return
  isUpdateScheduled = true
  await updateIfOutdated(async () => {
    while (document.querySelector(unsavedWorkSelector))
      await new Promise((resolve) => setTimeout(resolve, 500))
  })
  isUpdateScheduled = false
}

/** The app's page names the script that it begins with, which is another one in each version. */
async function fetchLatestScriptPath(): Promise<string | undefined> {
  // Asked so, it is not the page that the service worker keeps.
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
