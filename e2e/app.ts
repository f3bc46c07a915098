import { readFile } from 'node:fs/promises'
import {
  test as base,
  type CDPSession,
  expect,
  type Locator,
  type Page,
  type Request,
  type Route,
} from '@playwright/test'
import type { Tab } from '../src/core/navigation/navigator'
import type { PageArguments, PageName } from '../src/core/navigation/route'
import { tabs } from '../src/core/navigation/stacks'
import type { Operation } from '../src/core/api/operation'
import { GetMediaFeed } from '../src/features/community/post/operations.generated'
import { SaveUserCraft } from '../src/features/photo/operations.generated'
import { SaveScanDraft, UseScanDraft } from '../src/features/scanner/operations.generated'
import { photoPath, type Sample } from './camera'

export { expect }

type TabName = 'Workshop' | 'Ideas' | 'Puzzles' | 'Feed' | 'Profile'

/** Preference keys that skip the first run and the prompt for notifications. */
export const onboardedKeys = ['onboardingLastScreenCache', 'notificationPromptShownKey']

/** Preference keys of tips that the app shows only once, about scans, the review and the part finder. */
export const tipKeys = [
  'didShowBulkEditTipKey',
  'didShowColorEditTipKey',
  'didShowPartRemoveTipKey',
  'didShowPartEditTipKey',
  'didShowPartLocatorTipKey',
  'didShowGuessPartTipKey',
  'pomScanEditStepHintAutoShownKey',
  'pomScanEditClassificationStepHintAutoShownKey',
]

/** Preference keys that mark the lessons about puzzles as seen. */
export const lessonKeys = ['first', 'second', 'fourth', 'seventh'].map((lesson) => `${lesson}ScreenShownKey`)

/** Drives the app in a test, in terms of what the user does and sees. */
export class App {
  #devTools: CDPSession | undefined
  #hasSkippedOnboarding = false
  /** Pending requests, except for the stream of push messages, which never ends. */
  readonly #pendingRequests = new Set<Request>()

  constructor(readonly page: Page) {
    const removeRequest = (request: Request) => this.#pendingRequests.delete(request)
    page.on(
      'request',
      (request) => new URL(request.url()).pathname === '/push' || this.#pendingRequests.add(request),
    )
    page.on('requestfinished', removeRequest)
    page.on('requestfailed', removeRequest)
  }

  /** Opens `address` for a user who has finished the first run, and waits until the app has started. */
  async open(address = '/'): Promise<void> {
    await this.#skipOnboarding()
    await this.openAsNewUser(address)
  }

  async #skipOnboarding(): Promise<void> {
    if (this.#hasSkippedOnboarding) return
    this.#hasSkippedOnboarding = true
    await this.setStorageFlags(...onboardedKeys)
  }

  /** Sets preferences to true before the app starts, for example to skip tips. */
  async setStorageFlags(...keys: readonly string[]): Promise<void> {
    await this.page.addInitScript((flags) => flags.forEach((key) => localStorage.setItem(key, 'true')), keys)
  }

  /** Opens the app for a user who has never seen it, so that the first run appears. */
  async openAsNewUser(address = '/'): Promise<void> {
    await this.page.goto(address)
    await expect(this.page.locator('#splash')).toHaveCount(0)
  }

  /** Opens any page directly, by restoring it from the browser's history as a reload would. */
  async openPage<Name extends PageName>(
    name: Name,
    args: PageArguments[Name],
    tab: Tab = 'workshop',
  ): Promise<void> {
    await this.#skipOnboarding()
    // Any small file of the site is enough to access its history; loading the app would take longer.
    if (this.page.url() === 'about:blank') await this.page.goto('/icons/icon.svg')
    const rootPage = { id: '', name: '', args: {} }
    const snapshotWith = (...openedPages: readonly object[]) => {
      const pages = tabs.map((eachTab) => [
        eachTab,
        eachTab === tab ? [rootPage, ...openedPages] : [rootPage],
      ])
      return { tab, pages: Object.fromEntries(pages) }
    }
    const reloaded = this.page.waitForEvent('load')
    await this.page.evaluate(
      ([previousSnapshot, snapshot]) => {
        history.replaceState({ step: 0, place: previousSnapshot }, '', '/')
        history.pushState({ step: 1, place: snapshot }, '')
        // `page.reload()` could reload the old history entry, because the browser may not know the new one
        // yet.
        location.reload()
      },
      [snapshotWith(), snapshotWith({ id: 'opened', name, args })],
    )
    await reloaded
    await expect(this.page.locator('#splash')).toHaveCount(0)
  }

  async reload(): Promise<void> {
    const reloaded = this.page.waitForEvent('load')
    // After `page.reload()`, Chromium sometimes skipped the entry below the newest one when Back was pressed.
    await this.page.evaluate(() => location.reload())
    await reloaded
    await expect(this.page.locator('#splash')).toHaveCount(0)
  }

  /**
   * Waits until the app has sent no requests for half a second. By then, it has also preloaded what it needs
   * later, such as pictures of the next pages.
   */
  async waitForNetworkIdle(): Promise<void> {
    let lastActiveMs = Date.now()
    const measureIdleMs = () => {
      if (this.#pendingRequests.size) lastActiveMs = Date.now()
      return Date.now() - lastActiveMs
    }
    await expect.poll(measureIdleMs, { intervals: [50], timeout: 60_000 }).toBeGreaterThan(500)
  }

  /** Sends a GraphQL request as the user of this app. */
  async request<Data, Variables>(operation: Operation<Data, Variables>, variables: Variables): Promise<Data> {
    const session = await this.page.evaluate(() => localStorage.getItem('session'))
    const { token } = JSON.parse(session ?? '{}') as { token: string }
    const response = await this.page.request.post('/graphql', {
      headers: { authorization: `Bearer ${token}` },
      data: { operationName: operation.name, query: operation.text, variables },
      // Recognising a pile can take long on a busy machine.
      timeout: 60_000,
    })
    const { data, errors } = (await response.json()) as { data: Data; errors?: unknown }
    expect(errors).toBeUndefined()
    return data
  }

  /**
   * Lets `handler` respond to all requests of this operation, until `page.unroute` is called. If `handler`
   * does nothing, the requests stay pending.
   */
  async mockOperation(name: string, handler: (route: Route) => unknown): Promise<void> {
    await this.page.route('**/graphql', (route) =>
      // Searches the bytes, because a request that uploads a photo has a binary body.
      route.request().postDataBuffer()?.includes(`"operationName":"${name}"`)
        ? handler(route)
        : route.fallback(),
    )
  }

  /**
   * Lets the server carry out the first request of this operation, but drops the response. The returned
   * function tells how many requests there have been so far.
   */
  async loseFirstResponse(name: string): Promise<() => number> {
    let requestCount = 0
    await this.mockOperation(name, async (route) => {
      if (requestCount++) return route.fallback()
      await route.fetch()
      await route.abort()
    })
    return () => requestCount
  }

  /** Creates a quick-play scan for the user, without going through the scanner. */
  async seedPile(sample: Sample = 'demo', is_demo = false): Promise<void> {
    const image = await readFile(photoPath(sample), 'base64')
    await this.request(SaveScanDraft, { image, width: 327, is_demo })
    await this.request(UseScanDraft, { scan_type: 'CURRENT' })
    await this.reload()
  }

  /** Creates a pocket for the user, without going through the scanner. Returns the id of its scan. */
  async seedPocket(
    sample: Sample = 'demo',
    label: { scan_number?: number; scan_name?: string } = {},
  ): Promise<string> {
    const image = await readFile(photoPath(sample), 'base64')
    await this.request(SaveScanDraft, { image, width: 327, is_demo: false })
    return (await this.request(UseScanDraft, { scan_type: 'POM', ...label })).use_scan_draft!.scan_id!
  }

  /** Creates several pockets for the user, numbered from 1. */
  async seedPockets(...samples: readonly Sample[]): Promise<void> {
    for (const sample of samples) await this.seedPocket(sample)
    await this.reload()
  }

  /** Submits an idea for the user, as the form on the website does. */
  async seedIdea(title: string, notes: string): Promise<void> {
    const photo = { name: 'boat.jpg', mimeType: 'image/jpeg', buffer: await readFile(photoPath('01')) }
    await this.page.request.post('/submit', {
      multipart: { title, genre: 'Ships', partCount: '42', notes, photo },
    })
  }

  /** Posts a photo of the first idea in the feed as the user's own build. */
  async seedPost() {
    const imageOptions = { width: 327, recreateAvatar: false }
    const feedVariables = { ...imageOptions, limit: 1, config_name: 'pom_mediafeed_ordered' }
    const { media_feed: feed } = await this.request(GetMediaFeed, feedVariables)
    const { buildable, media } = feed!.edges[0]!
    const photo = await this.page.request.get(media.main_image!.url!)
    const image = (await photo.body()).toString('base64')
    const postVariables = { ...imageOptions, buildable_id: buildable.id!, image }
    const { save_pom_user_craft: result } = await this.request(SaveUserCraft, postVariables)
    return { id: result!.craft!.id, author: result!.craft!.author!.username!, idea: buildable.name! }
  }

  get tabBar(): Locator {
    return this.page.getByRole('navigation')
  }

  tab(name: TabName): Locator {
    return this.tabBar.getByRole('button', { name })
  }

  async selectTab(name: TabName): Promise<void> {
    await this.tab(name).tap()
    await expect(this.tab(name)).toHaveAttribute('aria-current', 'page')
  }

  /** The page that the user can interact with. All others are hidden or being closed. */
  get visiblePage(): Locator {
    return this.page.locator('main > section:not([inert])').filter({ visible: true })
  }

  heading(name: string | RegExp): Locator {
    return this.visiblePage.getByRole('heading', { name })
  }

  button(name: string): Locator {
    return this.visiblePage.getByRole('button', { name, exact: true })
  }

  async tapButton(name: string): Promise<void> {
    await this.button(name).tap()
  }

  /** Opens the scanner from the workshop. Works only before the user's first scan. */
  async openScanner(): Promise<void> {
    await this.open()
    await this.selectTab('Workshop')
    await this.tapButton('Scan for a quick play')
  }

  /**
   * Presses the phone's Back. Unlike `page.goBack()`, it skips history entries that were added without a tap.
   * Only the release of a mouse's back button is sent, because pressing it would count as a tap.
   */
  async pressBack(): Promise<void> {
    // Waits until the previous tap has taken effect. No user is quicker than this.
    await this.page.waitForTimeout(100)
    const devTools = await this.#openDevTools()
    await devTools.send('Input.dispatchMouseEvent', {
      type: 'mouseReleased',
      x: 1,
      y: 1,
      button: 'back',
      buttons: 0,
      clickCount: 1,
    })
  }

  /** Switches to another app and back. */
  async hideAndShow(whileHidden?: () => Promise<void>): Promise<void> {
    const setVisibility = (state: 'hidden' | 'visible') =>
      this.page.evaluate((value) => {
        Object.defineProperty(document, 'visibilityState', { value, configurable: true })
        document.dispatchEvent(new Event('visibilitychange'))
      }, state)
    await setVisibility('hidden')
    await whileHidden?.()
    await setVisibility('visible')
  }

  async pressForward(): Promise<void> {
    await this.page.goForward()
  }

  /** Drags one finger across the middle of the screen. `holdMs`: how long it rests before it is lifted. */
  async swipe(
    direction: 'left' | 'right',
    { distancePx = 200, holdMs = 0, isInterrupted = false } = {},
  ): Promise<void> {
    const step = (direction === 'left' ? -distancePx : distancePx) / 5
    const touches = Array.from({ length: 6 }, (_, index) => ({ x: 195 + (index - 2.5) * step, y: 300 }))
    // Waits until a page has arrived below the finger.
    await this.page.waitForFunction(
      ({ x, y }) => document.elementFromPoint(x, y)?.closest('main > section'),
      touches[0]!,
    )
    await this.#drag(touches, { holdMs, isInterrupted })
  }

  /** Drags one finger up or down the middle of the screen. */
  async dragVertically(fromY: number, toY: number): Promise<void> {
    await this.#drag(
      Array.from({ length: 9 }, (_, index) => ({ x: 195, y: fromY + ((toY - fromY) * index) / 8 })),
    )
  }

  async #drag(
    touches: readonly { readonly x: number; readonly y: number }[],
    { holdMs = 0, isInterrupted = false } = {},
  ): Promise<void> {
    const devTools = await this.#openDevTools()
    for (const [index, touch] of touches.entries())
      await devTools.send('Input.dispatchTouchEvent', {
        type: index ? 'touchMove' : 'touchStart',
        touchPoints: [touch],
      })
    if (holdMs) await this.page.waitForTimeout(holdMs)
    await devTools.send('Input.dispatchTouchEvent', {
      type: isInterrupted ? 'touchCancel' : 'touchEnd',
      touchPoints: [],
    })
  }

  async #openDevTools(): Promise<CDPSession> {
    return (this.#devTools ??= await this.page.context().newCDPSession(this.page))
  }

  /** Taps a notification that contains `link`, a deep link of the app or an address of its website. */
  async tapNotification(link: string): Promise<void> {
    await this.page.evaluate((link) => {
      const name = link.startsWith('http') ? 'universal_link' : 'deep_link'
      const data = { type: 'notification-tapped', data: { [name]: link } }
      navigator.serviceWorker.dispatchEvent(new MessageEvent('message', { data }))
    }, link)
  }
}

export const test = base.extend<{ app: App; friend: App }>({
  app: async ({ page }, use) => {
    await use(new App(page))
  },
  /** A second user with their own phone, besides the user of `app`. */
  friend: async ({ browser }, use) => {
    const context = await browser.newContext()
    await use(new App(await context.newPage()))
    await context.close()
  },
})
