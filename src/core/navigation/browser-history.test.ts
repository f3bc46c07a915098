import { describe, expect, test, vi } from 'vitest'
import { BrowserHistory } from './browser-history'
import { afterBack, backStackDepthOf, currentPage, type TabStacks, tabs, withPages } from './stacks'

type Kind = 'Chromium' | 'Firefox'

interface Entry {
  state: unknown
  /** While it was on top. */
  isTouched?: boolean
  /** Another one was added to it without a touch. */
  isLeftAlone?: boolean
}

/** As much of a browser as the history needs. Like a real one its Back passes over entries that nobody has touched. */
class FakeBrowser extends EventTarget {
  entries: Entry[] = [{ state: null }]
  at = 0
  left = false
  #touched = false

  constructor(private readonly kind: Kind) {
    super()
  }

  readonly history = {
    browser: this as FakeBrowser,
    get state(): unknown {
      return this.browser.entries[this.browser.at]!.state
    },
    pushState(state: unknown) {
      const { browser } = this
      browser.entries[browser.at]!.isLeftAlone = !browser.#touched
      browser.entries = [...browser.entries.slice(0, ++browser.at), { state: structuredClone(state) }]
    },
    replaceState(state: unknown) {
      this.browser.entries[this.browser.at]!.state = structuredClone(state)
    },
    go(steps: number) {
      setTimeout(() => this.browser.#moveTo(this.browser.at + steps))
    },
  }

  tap(): void {
    this.#touched = true
    this.entries[this.at]!.isTouched = true
    this.dispatchEvent(new Event('click'))
  }

  back(): void {
    const skips = ({ isTouched, isLeftAlone }: Entry) => (this.kind === 'Firefox' ? !isTouched : isLeftAlone)
    const to = this.entries.findLastIndex((entry, at) => at < this.at && !skips(entry))
    this.#touched = false
    if (to < 0) this.left = true
    else this.#moveTo(to)
  }

  forward(): void {
    this.#touched = false
    const last = this.entries.length - 1
    const isNext = ({ isTouched }: Entry, at: number) =>
      at > this.at && (this.kind === 'Chromium' || isTouched || at === last)
    if (this.at < last) this.#moveTo(this.entries.findIndex(isNext))
  }

  #moveTo(at: number): void {
    this.at = at
    this.dispatchEvent(Object.assign(new Event('popstate'), { state: this.entries[at]!.state }))
  }
}

/** The stacks alone, with letters for pages. */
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
  snapshotAfter(backs: number) {
    let stacks = this.stacks
    while (backs-- > 0) stacks = afterBack(stacks)
    return stacks
  }
  restore(place: unknown) {
    this.stacks = place as TabStacks<string>
  }
  open(page: string) {
    this.stacks = withPages(this.stacks, this.stacks.tab, [...this.stacks.pages[this.stacks.tab], page])
  }
}

vi.useFakeTimers()
const settled = () => vi.runAllTimersAsync()

function start(browser: FakeBrowser) {
  const app = new FakeApp()
  const history = new BrowserHistory(app, browser as unknown as Window)
  const kept = history.start()
  const tap = async (act: (app: FakeApp) => void) => {
    browser.tap()
    act(app)
    history.scheduleSync()
    await settled()
  }
  const press = async (button: 'back' | 'forward') => {
    browser[button]()
    await settled()
  }
  return { app, browser, history, kept, tap, press }
}

const openA = (app: FakeApp) => app.open('a')
const openB = (app: FakeApp) => app.open('b')
const close = (app: FakeApp) => app.back()
const toIdeas = (app: FakeApp) => void (app.stacks = { ...app.stacks, tab: 'ideas' })
const toWorkshop = (app: FakeApp) => void (app.stacks = { ...app.stacks, tab: 'workshop' })

describe.each<Kind>(['Chromium', 'Firefox'])('in %s', (kind) => {
  test.each([
    ['a page', [openA], ['w', 'out']],
    ['two pages', [openA, openB], ['a', 'w', 'out']],
    ['a page that was closed again', [openA, close], ['out']],
    ['another tab', [toIdeas], ['w', 'out']],
    ['a page on another tab, over one on the first', [openA, toIdeas, openB], ['i', 'a', 'w', 'out']],
    ['back on the first tab', [openA, toIdeas, openB, toWorkshop], ['w', 'out']],
  ])('Back after %s', async (_, taps, expected) => {
    const { app, browser, tap, press } = start(new FakeBrowser(kind))
    for (const act of taps) await tap(act)
    const seen: string[] = []
    while (!browser.left) {
      await press('back')
      seen.push(browser.left ? 'out' : currentPage(app.stacks))
    }
    expect(seen).toEqual(expected)
  })

  test.each([
    ['', false],
    [' also when it was loaded anew', true],
  ])('Back after a link leads through all pages that one came by%s', async (_, isLoadedAnew) => {
    const { browser, ...first } = start(new FakeBrowser(kind))
    toIdeas(first.app)
    openA(first.app)
    first.history.scheduleSync()
    await settled()
    await first.tap(openB)
    await first.tap(openA)
    if (isLoadedAnew) first.history.stop()
    const { app, press } = isLoadedAnew ? start(browser) : first
    const seen: string[] = []
    for (let time = 0; time < 4; time++) {
      await press('back')
      seen.push(browser.left ? 'out' : currentPage(app.stacks))
    }
    expect(seen).toEqual(['b', 'a', 'i', 'w'])
  })

  test('Back leads through the same pages again after Forward', async () => {
    const { app, history, tap, press } = start(new FakeBrowser(kind))
    toIdeas(app)
    openA(app)
    history.scheduleSync()
    await settled()
    await tap(openB)
    await tap((app) => {
      close(app)
      close(app)
    })
    await tap(() => {})
    while (currentPage(app.stacks) !== 'b') await press('forward')
    const seen: string[] = []
    for (let time = 0; time < 3; time++) {
      await press('back')
      seen.push(currentPage(app.stacks))
    }
    expect(seen).toEqual(['a', 'i', 'w'])
  })

  test('pages that open by themselves after Back get their entries at the next tap', async () => {
    const { app, browser, history, tap, press } = start(new FakeBrowser(kind))
    await tap(openA)
    await press('back')
    openB(app)
    history.scheduleSync()
    await settled()
    expect(browser.entries.filter(({ isLeftAlone }) => isLeftAlone)).toEqual([])
    await tap(() => {})
    await press('back')
    expect([browser.left, currentPage(app.stacks)]).toEqual([false, 'w'])
  })

  test('Forward and a reload bring back what was open', async () => {
    const { app, browser, tap, press } = start(new FakeBrowser(kind))
    await tap(openA)
    await tap(openB)
    await press('back')
    await press('back')
    await press('forward')
    expect(currentPage(app.stacks)).toBe('a')

    const reloaded = start(browser)
    expect([reloaded.kept, currentPage(reloaded.app.stacks)]).toEqual([true, 'a'])
    await reloaded.press('back')
    expect([browser.left, currentPage(reloaded.app.stacks)]).toEqual([false, 'w'])
  })

  test('whatever happens, there are as many entries as Backs until the app is left', async () => {
    // A fixed row of "chances", the same in every run.
    let seed = 7
    const chance = (of: number) => (seed = (seed * 16_807) % 2_147_483_647) % of
    for (let round = 0; round < 300; round++) {
      const { app, browser, tap, press } = start(new FakeBrowser(kind))
      for (let step = 0; step < 15 && !browser.left; step++) {
        const choice = chance(6)
        if (choice < 2) await tap(openA)
        else if (choice === 2) await tap(close)
        else if (choice === 3) await tap(() => void (app.stacks = { ...app.stacks, tab: tabs[chance(5)]! }))
        else if (choice === 4) await press('back')
        else await press('forward')
        if (browser.left) break
        expect(browser.at, JSON.stringify(app.stacks)).toBe(app.backStackDepth)
      }
    }
  })
})

test('a browser that goes further than it was asked to takes no page along', async () => {
  const { app, browser, tap, press } = start(new FakeBrowser('Chromium'))
  await tap(openA)
  await tap(openB)
  const go = vi.spyOn(browser.history, 'go').mockImplementationOnce(() => browser.history.go(-2))
  await tap(close)
  expect(go).toHaveBeenCalledTimes(2)
  expect(currentPage(app.stacks)).toBe('a')
  await press('back')
  expect(currentPage(app.stacks)).toBe('w')
  expect(browser.left).toBe(false)
})
