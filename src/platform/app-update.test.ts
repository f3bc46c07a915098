import { beforeEach, expect, it, vi } from 'vitest'

/** What a browser has to say of a new version, and a page that can be left and seen again. */
class Browser {
  readonly page = new EventTarget()
  readonly workers = new EventTarget()
  readonly reload = vi.fn()
  readonly told = vi.fn()
  readonly update = vi.fn(async () => {})
  readonly #registration = { waiting: null as object | null, installing: null, update: this.update }

  constructor() {
    const { page, workers } = this
    vi.stubEnv('PROD', true)
    vi.stubGlobal('document', Object.assign(page, { visibilityState: 'visible' }))
    vi.stubGlobal('location', { reload: this.reload })
    const registration = async () => this.#registration
    const serviceWorker = Object.assign(workers, { register: registration, getRegistration: registration })
    vi.stubGlobal('navigator', { serviceWorker })
  }

  versionArrives(): void {
    this.#registration.waiting = { state: 'installed', postMessage: this.told }
  }

  turn(visibilityState: 'hidden' | 'visible'): void {
    Object.assign(this.page, { visibilityState }).dispatchEvent(new Event('visibilitychange'))
  }
}

let browser: Browser
let versions: typeof import('./app-update')
beforeEach(async () => {
  vi.resetModules()
  browser = new Browser()
  versions = await import('./app-update')
  return () => {
    vi.unstubAllGlobals()
    vi.unstubAllEnvs()
  }
})

it('brings in a new version while nobody looks and nothing is lost by it, and then only', async () => {
  let isFree = false
  await versions.watchForUpdates(() => isFree)
  browser.turn('hidden')
  browser.turn('visible')
  browser.versionArrives()
  expect(browser.told).not.toHaveBeenCalled()
  browser.turn('hidden')
  expect(browser.told).not.toHaveBeenCalled()

  browser.turn('visible')
  isFree = true
  expect(browser.told).not.toHaveBeenCalled()
  browser.turn('hidden')
  browser.turn('visible')
  browser.turn('hidden')
  expect(browser.told.mock.calls).toEqual([[{ type: 'take-over' }]])
  // The old version is left once the new one has taken its place, not before.
  expect(browser.reload).not.toHaveBeenCalled()
  browser.workers.dispatchEvent(new Event('controllerchange'))
  expect(browser.reload).toHaveBeenCalledOnce()
})

it('looks for a new version when the app is seen again after a long time', async () => {
  vi.useFakeTimers()
  try {
    await versions.watchForUpdates(() => true)
    browser.turn('visible')
    expect(browser.update).not.toHaveBeenCalled()
    vi.advanceTimersByTime(2 * 3_600_000)
    browser.turn('visible')
    browser.turn('visible')
    expect(browser.update).toHaveBeenCalledOnce()
  } finally {
    vi.useRealTimers()
  }
})

it('loads the newest version at once for who may not use this one any longer', async () => {
  await versions.updateNow()
  expect(browser.reload).toHaveBeenCalledOnce()

  browser.versionArrives()
  await versions.updateNow()
  expect(browser.told).toHaveBeenCalledOnce()
  browser.workers.dispatchEvent(new Event('controllerchange'))
  expect(browser.reload).toHaveBeenCalledTimes(2)

  // A browser that may keep nothing.
  Object.assign(navigator.serviceWorker, { getRegistration: () => Promise.reject(new Error('Refused')) })
  await versions.updateNow()
  expect(browser.reload).toHaveBeenCalledTimes(3)
})

it.each([
  ['the server has another one', '<script src="/assets/index-new.js">', true, [true]],
  ['it has this one', '<script src="/assets/index-old.js">', true, [false]],
  [
    'it has this one, but the browser never asks for the file again',
    '<script src="/assets/index-old.js">',
    true,
    [false, true],
  ],
  ['another page comes in its place', 'Welcome to our hotel', true, [false, false]],
  [
    'nobody has touched the app since it started',
    '<script src="/assets/index-new.js">',
    false,
    [false, false],
  ],
])('begins anew for a file that is missing: %s', async (_when, page, hasBeenActive, expected) => {
  Object.assign(navigator, { userActivation: { hasBeenActive } })
  Object.assign(document, { querySelector: (selector: string) => (selector.includes('old') ? {} : null) })
  vi.stubGlobal('fetch', async () => new Response(page))
  const prepare = vi.fn(() => expect(browser.reload).not.toHaveBeenCalled())
  for (const goesOn of expected) {
    expect(await versions.updateAfterChunkError(prepare)).toBe(goesOn)
    expect([prepare.mock.calls.length, browser.reload.mock.calls.length]).toEqual(goesOn ? [1, 1] : [0, 0])
  }
})
