import { beforeEach, expect, it, vi } from 'vitest'

/** A fake browser that can install a new version, and whose page can be hidden and shown. */
class FakeBrowser {
  readonly page = new EventTarget()
  readonly workerContainer = new EventTarget()
  readonly reload = vi.fn()
  readonly postMessage = vi.fn()
  readonly update = vi.fn(async () => {})
  readonly #registration = { waiting: null as object | null, installing: null, update: this.update }

  constructor() {
    const { page, workerContainer } = this
    vi.stubEnv('PROD', true)
    vi.stubGlobal('document', Object.assign(page, { visibilityState: 'visible' }))
    vi.stubGlobal('location', { reload: this.reload })
    const registration = async () => this.#registration
    const serviceWorker = Object.assign(workerContainer, {
      register: registration,
      getRegistration: registration,
    })
    vi.stubGlobal('navigator', { serviceWorker })
  }

  finishInstalling(): void {
    this.#registration.waiting = { state: 'installed', postMessage: this.postMessage }
  }

  setVisibility(visibilityState: 'hidden' | 'visible'): void {
    Object.assign(this.page, { visibilityState }).dispatchEvent(new Event('visibilitychange'))
  }
}

let browser: FakeBrowser
let appUpdate: typeof import('./app-update')
beforeEach(async () => {
  vi.resetModules()
  browser = new FakeBrowser()
  appUpdate = await import('./app-update')
  return () => {
    vi.unstubAllGlobals()
    vi.unstubAllEnvs()
  }
})

it('switches to a new version only while the app is hidden and the user would lose nothing', async () => {
  let canReload = false
  await appUpdate.watchForUpdates(() => canReload)
  browser.setVisibility('hidden')
  browser.setVisibility('visible')
  browser.finishInstalling()
  expect(browser.postMessage).not.toHaveBeenCalled()
  browser.setVisibility('hidden')
  expect(browser.postMessage).not.toHaveBeenCalled()

  browser.setVisibility('visible')
  canReload = true
  expect(browser.postMessage).not.toHaveBeenCalled()
  browser.setVisibility('hidden')
  browser.setVisibility('visible')
  browser.setVisibility('hidden')
  expect(browser.postMessage.mock.calls).toEqual([[{ type: 'take-over' }]])
  // The page reloads only after the new service worker has taken over.
  expect(browser.reload).not.toHaveBeenCalled()
  browser.workerContainer.dispatchEvent(new Event('controllerchange'))
  expect(browser.reload).toHaveBeenCalledOnce()
})

it('checks for a new version when the user returns after a long time', async () => {
  vi.useFakeTimers()
  try {
    await appUpdate.watchForUpdates(() => true)
    browser.setVisibility('visible')
    expect(browser.update).not.toHaveBeenCalled()
    vi.advanceTimersByTime(2 * 3_600_000)
    browser.setVisibility('visible')
    browser.setVisibility('visible')
    expect(browser.update).toHaveBeenCalledOnce()
  } finally {
    vi.useRealTimers()
  }
})

it('updates at once when the user taps "Update", even if no new version can be found', async () => {
  await appUpdate.updateNow()
  expect(browser.reload).toHaveBeenCalledOnce()

  browser.finishInstalling()
  await appUpdate.updateNow()
  expect(browser.postMessage).toHaveBeenCalledOnce()
  browser.workerContainer.dispatchEvent(new Event('controllerchange'))
  expect(browser.reload).toHaveBeenCalledTimes(2)

  // The browser blocks site data.
  Object.assign(navigator.serviceWorker, { getRegistration: () => Promise.reject(new Error('Refused')) })
  await appUpdate.updateNow()
  expect(browser.reload).toHaveBeenCalledTimes(3)
})

it.each([
  ['the server has another version', '<script src="/assets/index-new.js">', true, [true]],
  ['the server has the same version', '<script src="/assets/index-old.js">', true, [false]],
  [
    'the server has the same version, but this is the second missing file',
    '<script src="/assets/index-old.js">',
    true,
    [false, true],
  ],
  [
    'the page of a hotel network responds instead of the server',
    'Welcome to our hotel',
    true,
    [false, false],
  ],
  [
    'the user has not touched the app since it started',
    '<script src="/assets/index-new.js">',
    false,
    [false, false],
  ],
])(
  'reloads the app after a missing file, if that can help: %s',
  async (_when, page, hasBeenActive, expected) => {
    Object.assign(navigator, { userActivation: { hasBeenActive } })
    Object.assign(document, { querySelector: (selector: string) => (selector.includes('old') ? {} : null) })
    vi.stubGlobal('fetch', async () => new Response(page))
    const beforeReload = vi.fn(() => expect(browser.reload).not.toHaveBeenCalled())
    for (const isUpdated of expected) {
      expect(await appUpdate.updateAfterChunkError(beforeReload)).toBe(isUpdated)
      expect([beforeReload.mock.calls.length, browser.reload.mock.calls.length]).toEqual(
        isUpdated ? [1, 1] : [0, 0],
      )
    }
  },
)
