const hour = 3_600_000

let isTakingOver = false

/**
 * Lets the app work offline, and brings in new versions. One that has arrived takes over while nobody looks and
 * nothing is lost by it; else at the next start.
 */
export async function followVersions(canReload: () => boolean): Promise<void> {
  if (!import.meta.env.PROD || !('serviceWorker' in navigator)) return
  // Refused where the browser may keep nothing: then the app needs the network.
  const registration = await navigator.serviceWorker.register('/service-worker.js').catch(() => undefined)
  if (!registration) return
  let checked = Date.now()
  document.addEventListener('visibilitychange', () => {
    if (document.visibilityState === 'hidden') {
      if (registration.waiting && canReload()) takeOver(registration.waiting)
    } else if (Date.now() - checked > hour) {
      checked = Date.now()
      // Offline there is nothing new.
      registration.update().catch(() => undefined)
    }
  })
}

/** Right now, because this version may not be used any longer. */
export async function loadNewestVersion(): Promise<void> {
  const registration = await navigator.serviceWorker?.getRegistration()
  await registration?.update().catch(() => undefined)
  const worker = registration?.installing ?? registration?.waiting
  if (!worker) location.reload()
  else if (worker.state === 'installed') takeOver(worker)
  else worker.addEventListener('statechange', () => worker.state === 'installed' && takeOver(worker))
}

function takeOver(worker: ServiceWorker): void {
  if (isTakingOver) return
  isTakingOver = true
  navigator.serviceWorker.addEventListener('controllerchange', () => location.reload(), { once: true })
  worker.postMessage({ type: 'take-over' })
}
