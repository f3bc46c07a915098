import { readFile } from 'node:fs/promises'
import {
  test as base,
  type CDPSession,
  expect,
  type Locator,
  type Page,
  type Request,
} from '@playwright/test'
import type { Tab } from '../src/core/navigation/navigator'
import type { PageArguments, PageName } from '../src/core/navigation/route'
import { tabs } from '../src/core/navigation/stacks'
import type { Operation } from '../src/core/api/operation'
import { GetMediaFeed } from '../src/features/community/post/operations.generated'
import { SaveUserCraft } from '../src/features/photo/operations.generated'
import { SaveScanDraft, UseScanDraft } from '../src/features/scanner/operations.generated'

export { expect }

type TabName = 'Workshop' | 'Ideas' | 'Puzzles' | 'Feed' | 'Profile'

/** Who has these is through the first run, and was asked about notifications. */
export const onboardedKeys = ['onboardingLastScreenCache', 'notificationPromptShownKey']

/** The app as a user sees it: in the tests' words, not in the browser's. */
export class App {
  #devTools: CDPSession | undefined
  #hasSkippedOnboarding = false
  /** What the app waits for; the stream through which the server speaks never ends. */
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

  /** Opens the app, by a link when one is given, and waits for its first page. */
  async open(address = '/'): Promise<void> {
    await this.#skipOnboarding()
    await this.openAsNewUser(address)
  }

  async #skipOnboarding(): Promise<void> {
    if (this.#hasSkippedOnboarding) return
    this.#hasSkippedOnboarding = true
    await this.page.addInitScript((keys) => {
      for (const key of keys) localStorage.setItem(key, 'true')
    }, onboardedKeys)
  }

  /** As somebody who has never seen the app. */
  async openAsNewUser(address = '/'): Promise<void> {
    await this.page.goto(address)
    await expect(this.page.locator('#splash')).toHaveCount(0)
  }

  /** Opens any page by its name, as the browser's history would after a reload. */
  async openPage<Name extends PageName>(
    name: Name,
    args: PageArguments[Name],
    tab: Tab = 'workshop',
  ): Promise<void> {
    await this.#skipOnboarding()
    // The app itself need not be loaded twice for it.
    if (this.page.url() === 'about:blank') await this.page.goto('/icons/icon.svg')
    const rootPage = { id: '', name: '', args: {} }
    const snapshotWith = (...openedPages: readonly object[]) => {
      const pages = tabs.map((eachTab) => [
        eachTab,
        eachTab === tab ? [rootPage, ...openedPages] : [rootPage],
      ])
      return { tab, pages: Object.fromEntries(pages) }
    }
    await this.page.evaluate(
      ([previousSnapshot, snapshot]) => {
        history.replaceState({ step: 0, place: previousSnapshot }, '', '/')
        history.pushState({ step: 1, place: snapshot }, '')
      },
      [snapshotWith(), snapshotWith({ id: 'opened', name, args })],
    )
    await this.reload()
  }

  async reload(): Promise<void> {
    await this.page.reload()
    await expect(this.page.locator('#splash')).toHaveCount(0)
  }

  /** All has come that the app loads by itself, as pictures of the next pages are. */
  async waitForNetworkIdle(): Promise<void> {
    let lastActiveMs = Date.now()
    const measureIdleMs = () => {
      if (this.#pendingRequests.size) lastActiveMs = Date.now()
      return Date.now() - lastActiveMs
    }
    await expect.poll(measureIdleMs, { intervals: [50], timeout: 60_000 }).toBeGreaterThan(500)
  }

  /** Asks the server as the user of this app. */
  async request<Data, Variables>(operation: Operation<Data, Variables>, variables: Variables): Promise<Data> {
    const session = await this.page.evaluate(() => localStorage.getItem('session'))
    const { token } = JSON.parse(session ?? '{}') as { token: string }
    const response = await this.page.request.post('/graphql', {
      headers: { authorization: `Bearer ${token}` },
      data: { operationName: operation.name, query: operation.text, variables },
      // A busy machine takes its time to recognise a pile.
      timeout: 60_000,
    })
    const { data, errors } = (await response.json()) as { data: Data; errors?: unknown }
    expect(errors).toBeUndefined()
    return data
  }

  /** The user has scanned one of the sample piles before, without going through the scanner. */
  async seedPile(sample: '01' | '02' | '03' | '04' | 'demo' = 'demo', is_demo = false): Promise<void> {
    const image = await readFile(new URL(`../server/bricks/samples/${sample}.jpg`, import.meta.url), 'base64')
    await this.request(SaveScanDraft, { image, width: 327, is_demo })
    await this.request(UseScanDraft, { scan_type: 'CURRENT' })
    await this.reload()
  }

  /** The same as a pocket. Gives its id. */
  async seedPocket(
    sample: '01' | '02' | '03' | '04' | 'demo' = 'demo',
    label: { scan_number?: number; scan_name?: string } = {},
  ): Promise<string> {
    const image = await readFile(new URL(`../server/bricks/samples/${sample}.jpg`, import.meta.url), 'base64')
    await this.request(SaveScanDraft, { image, width: 327, is_demo: false })
    return (await this.request(UseScanDraft, { scan_type: 'POM', ...label })).use_scan_draft!.scan_id!
  }

  /** The user has crafted pockets before, numbered from 1 on. */
  async seedPockets(...samples: readonly ('01' | '02' | '03' | '04' | 'demo')[]): Promise<void> {
    for (const sample of samples) await this.seedPocket(sample)
    await this.reload()
  }

  /** The user has built the first idea of the feed and posted a photo of it. */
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

  /** The page that can be used; all others are hidden or on their way out. */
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

  /** From the workshop, as long as nothing has been scanned. */
  async openScanner(): Promise<void> {
    await this.open()
    await this.selectTab('Workshop')
    await this.tapButton('Scan for a quick play')
  }

  /**
   * The phone's own Back. It skips entries that were added without a touch, which `page.goBack()` does not; the back
   * button of a mouse behaves like it, and its release alone doesn't count as a touch.
   */
  async pressBack(): Promise<void> {
    // No finger is so quick that the tap before it has not had its effect yet.
    await this.page.waitForTimeout(100)
    this.#devTools ??= await this.page.context().newCDPSession(this.page)
    await this.#devTools.send('Input.dispatchMouseEvent', {
      type: 'mouseReleased',
      x: 1,
      y: 1,
      button: 'back',
      buttons: 0,
      clickCount: 1,
    })
  }

  /** The user looks at something else, and then at the app again. */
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

  /** A finger that is drawn over the middle of the screen. It may stop for a moment before it leaves. */
  async swipe(
    direction: 'left' | 'right',
    { distancePx = 200, holdMs = 0, isInterrupted = false } = {},
  ): Promise<void> {
    this.#devTools ??= await this.page.context().newCDPSession(this.page)
    const step = (direction === 'left' ? -distancePx : distancePx) / 5
    const touches = Array.from({ length: 6 }, (_, index) => ({ x: 195 + (index - 2.5) * step, y: 300 }))
    // Nobody touches a page before it has come there.
    await this.page.waitForFunction(
      ({ x, y }) => document.elementFromPoint(x, y)?.closest('main > section'),
      touches[0]!,
    )
    for (const [index, touch] of touches.entries())
      await this.#devTools.send('Input.dispatchTouchEvent', {
        type: index ? 'touchMove' : 'touchStart',
        touchPoints: [touch],
      })
    if (holdMs) await this.page.waitForTimeout(holdMs)
    await this.#devTools.send('Input.dispatchTouchEvent', {
      type: isInterrupted ? 'touchCancel' : 'touchEnd',
      touchPoints: [],
    })
  }

  /** A tap on a notification that carries a link, of the app or of its site. */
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
  /** Somebody else, with a phone of their own. */
  friend: async ({ browser }, use) => {
    const context = await browser.newContext()
    await use(new App(await context.newPage()))
    await context.close()
  },
})
