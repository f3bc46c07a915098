import { describe, expect, test, vi } from 'vitest'
import { BrowserHistory } from './browser-history'
import { afterBack, backStackDepthOf, currentPage, type TabStacks, tabs, withPages } from './stacks'

type BrowserKind = 'Chromium' | 'Firefox'

interface Entry {
  state: unknown
  /** Whether the user has tapped while this entry was the current one. */
  hasBeenTapped?: boolean
  /** Whether the page has added the next entry without a tap. */
  wasLeftWithoutTap?: boolean
}

/** Fake of a browser's history. Back skips the same entries as in the real browser. */
class FakeBrowser extends EventTarget {
  entries: Entry[] = [{ state: null }]
  index = 0
  hasLeftApp = false
  #hasUserActivation = false

  constructor(private readonly kind: BrowserKind) {
    super()
  }

  readonly history = {
    browser: this as FakeBrowser,
    get state(): unknown {
      return this.browser.entries[this.browser.index]!.state
    },
    pushState(state: unknown) {
      const { browser } = this
      browser.entries[browser.index]!.wasLeftWithoutTap = !browser.#hasUserActivation
      browser.entries = [...browser.entries.slice(0, ++browser.index), { state: structuredClone(state) }]
    },
    replaceState(state: unknown) {
      this.browser.entries[this.browser.index]!.state = structuredClone(state)
    },
    go(steps: number) {
      setTimeout(() => this.browser.#moveTo(this.browser.index + steps))
    },
  }

  tap(): void {
    this.#hasUserActivation = true
    this.entries[this.index]!.hasBeenTapped = true
    this.dispatchEvent(new Event('click'))
  }

  back(): void {
    const isSkipped = ({ hasBeenTapped, wasLeftWithoutTap }: Entry) =>
      this.kind === 'Firefox' ? !hasBeenTapped : wasLeftWithoutTap
    const target = this.entries.findLastIndex((entry, index) => index < this.index && !isSkipped(entry))
    this.#hasUserActivation = false
    if (target < 0) this.hasLeftApp = true
    else this.#moveTo(target)
  }

  forward(): void {
    this.#hasUserActivation = false
    const last = this.entries.length - 1
    const isNext = ({ hasBeenTapped }: Entry, index: number) =>
      index > this.index && (this.kind === 'Chromium' || hasBeenTapped || index === last)
    if (this.index < last) this.#moveTo(this.entries.findIndex(isNext))
  }

  #moveTo(index: number): void {
    this.index = index
    this.dispatchEvent(Object.assign(new Event('popstate'), { state: this.entries[index]!.state }))
  }
}

/** A minimal app for `BrowserHistory`. Its pages are just letters. */
class FakeApp {
  stacks: TabStacks<string> = {
    tab: 'workshop',
    pages: { workshop: ['w'], ideas: ['i'], puzzles: ['p'], network: ['n'], profile: ['me'] },
  }

  get backStackDepth() {
    return backStackDepthOf(this.stacks, () => 0)
  }
  back() {
    this.stacks = afterBack(this.stacks)
  }
  snapshotAfter(backCount: number) {
    let stacks = this.stacks
    while (backCount-- > 0) stacks = afterBack(stacks)
    return stacks
  }
  restore(snapshot: unknown) {
    this.stacks = snapshot as TabStacks<string>
  }
  open(page: string) {
    this.stacks = withPages(this.stacks, this.stacks.tab, [...this.stacks.pages[this.stacks.tab], page])
  }
}

vi.useFakeTimers()
const runTimers = () => vi.runAllTimersAsync()

function startApp(browser: FakeBrowser) {
  const app = new FakeApp()
  const history = new BrowserHistory(app, browser as unknown as Window)
  const isRestored = history.start()
  const tap = async (action: (app: FakeApp) => void) => {
    browser.tap()
    action(app)
    history.scheduleSync()
    await runTimers()
  }
  const press = async (button: 'back' | 'forward') => {
    browser[button]()
    await runTimers()
  }
  return { app, browser, history, isRestored, tap, press }
}

const openA = (app: FakeApp) => app.open('a')
const openB = (app: FakeApp) => app.open('b')
const close = (app: FakeApp) => app.back()
const toIdeas = (app: FakeApp) => void (app.stacks = { ...app.stacks, tab: 'ideas' })
const toWorkshop = (app: FakeApp) => void (app.stacks = { ...app.stacks, tab: 'workshop' })

describe.each<BrowserKind>(['Chromium', 'Firefox'])('in %s', (kind) => {
  test.each([
    ['a page', [openA], ['w', 'out']],
    ['two pages', [openA, openB], ['a', 'w', 'out']],
    ['a page that was closed', [openA, close], ['out']],
    ['another tab', [toIdeas], ['w', 'out']],
    ['a page on another tab, over one on the first', [openA, toIdeas, openB], ['i', 'a', 'w', 'out']],
    ['back on the first tab', [openA, toIdeas, openB, toWorkshop], ['w', 'out']],
  ])('Back after %s', async (_, taps, expected) => {
    const { app, browser, tap, press } = startApp(new FakeBrowser(kind))
    for (const action of taps) await tap(action)
    const visited: string[] = []
    while (!browser.hasLeftApp) {
      await press('back')
      visited.push(browser.hasLeftApp ? 'out' : currentPage(app.stacks))
    }
    expect(visited).toEqual(expected)
  })

  test.each([
    ['', false],
    [' and a reload', true],
  ])('Back leads through all pages after a link has opened several%s', async (_, isReloaded) => {
    const { browser, ...first } = startApp(new FakeBrowser(kind))
    toIdeas(first.app)
    openA(first.app)
    first.history.scheduleSync()
    await runTimers()
    await first.tap(openB)
    await first.tap(openA)
    if (isReloaded) first.history.stop()
    const { app, press } = isReloaded ? startApp(browser) : first
    const visited: string[] = []
    for (let time = 0; time < 4; time++) {
      await press('back')
      visited.push(browser.hasLeftApp ? 'out' : currentPage(app.stacks))
    }
    expect(visited).toEqual(['b', 'a', 'i', 'w'])
  })

  test('Back leads through the same pages again after Forward', async () => {
    const { app, history, tap, press } = startApp(new FakeBrowser(kind))
    toIdeas(app)
    openA(app)
    history.scheduleSync()
    await runTimers()
    await tap(openB)
    await tap((app) => {
      close(app)
      close(app)
    })
    await tap(() => {})
    while (currentPage(app.stacks) !== 'b') await press('forward')
    const visited: string[] = []
    for (let time = 0; time < 3; time++) {
      await press('back')
      visited.push(currentPage(app.stacks))
    }
    expect(visited).toEqual(['a', 'i', 'w'])
  })

  test('pages that open without a tap after Back get their history entries at the next tap', async () => {
    const { app, browser, history, tap, press } = startApp(new FakeBrowser(kind))
    await tap(openA)
    await press('back')
    openB(app)
    history.scheduleSync()
    await runTimers()
    expect(browser.entries.filter(({ wasLeftWithoutTap }) => wasLeftWithoutTap)).toEqual([])
    await tap(() => {})
    await press('back')
    expect([browser.hasLeftApp, currentPage(app.stacks)]).toEqual([false, 'w'])
  })

  test('Forward and a reload restore the open pages', async () => {
    const { app, browser, tap, press } = startApp(new FakeBrowser(kind))
    await tap(openA)
    await tap(openB)
    await press('back')
    await press('back')
    await press('forward')
    expect(currentPage(app.stacks)).toBe('a')

    const reloaded = startApp(browser)
    expect([reloaded.isRestored, currentPage(reloaded.app.stacks)]).toEqual([true, 'a'])
    await reloaded.press('back')
    expect([browser.hasLeftApp, currentPage(reloaded.app.stacks)]).toEqual([false, 'w'])
  })

  test('the history always has as many entries as Back can be pressed', async () => {
    // Pseudo-random, so that each run does the same.
    let seed = 7
    const random = (count: number) => (seed = (seed * 16_807) % 2_147_483_647) % count
    for (let round = 0; round < 300; round++) {
      const { app, browser, tap, press } = startApp(new FakeBrowser(kind))
      for (let step = 0; step < 15 && !browser.hasLeftApp; step++) {
        const choice = random(6)
        if (choice < 2) await tap(openA)
        else if (choice === 2) await tap(close)
        else if (choice === 3) await tap(() => void (app.stacks = { ...app.stacks, tab: tabs[random(5)]! }))
        else if (choice === 4) await press('back')
        else await press('forward')
        if (browser.hasLeftApp) break
        expect(browser.index, JSON.stringify(app.stacks)).toBe(app.backStackDepth)
      }
    }
  })
})

test('no page closes if the browser goes back further than requested', async () => {
  const { app, browser, tap, press } = startApp(new FakeBrowser('Chromium'))
  await tap(openA)
  await tap(openB)
  const go = vi.spyOn(browser.history, 'go').mockImplementationOnce(() => browser.history.go(-2))
  await tap(close)
  expect(go).toHaveBeenCalledTimes(2)
  expect(currentPage(app.stacks)).toBe('a')
  await press('back')
  expect(currentPage(app.stacks)).toBe('w')
  expect(browser.hasLeftApp).toBe(false)
})
