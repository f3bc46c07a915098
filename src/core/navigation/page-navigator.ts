import { StateHolder } from '../state-holder'
import type { BackTarget } from './browser-history'
import type { Navigator, Tab } from './navigator'
import { OpenPage, type PageDescriptor, prefetchRoute } from './open-page'
import type { BackHandlers } from './back-handlers'
import type { AnyRouteEntry, PageArguments, PageName, PageResult } from './route'
import {
  afterBack,
  backStackDepthOf,
  currentPage,
  recordByTab,
  type TabStacks,
  tabs,
  withPages,
} from './stacks'

type PageStacks = TabStacks<OpenPage>

interface PageNavigatorOptions {
  readonly routes: Readonly<Record<string, AnyRouteEntry>>
  /** The first page of each tab. */
  readonly roots: Readonly<Record<Tab, Omit<PageDescriptor, 'id'>>>
  /** Returns the services that are passed to routes when a page opens. */
  readonly services: () => unknown
  readonly backHandlers: BackHandlers
}

// The browser's history stores page ids, so they must stay unique after a reload.
const startId = Date.now().toString(36)
let lastId = 0

/** The five tabs, each with its stack of open pages. */
export class PageNavigator extends StateHolder<PageStacks> implements Navigator, BackTarget {
  readonly #options: PageNavigatorOptions
  #started = false

  constructor(options: PageNavigatorOptions, firstTab: Tab) {
    const pages = recordByTab((tab) => [createPage(options, options.roots[tab])])
    super({ tab: firstTab, pages })
    this.#options = options
  }

  /** Loads the visible page. The others load when they become visible, or through `loadOtherTabs`. */
  start(): void {
    this.#started = true
    void currentPage(this.state).load()
  }

  /** Loads the tabs that the user has not visited yet, one after the other. */
  async loadOtherTabs(): Promise<void> {
    for (const tab of tabs) {
      const page = this.state.pages[tab].at(-1)!
      if (page.state.status === 'initial') await page.load()
    }
  }

  push<Name extends PageName>(
    name: Name,
    args: PageArguments[Name],
    options: { tab?: Tab } = {},
  ): Promise<PageResult<Name> | undefined> {
    const tab = options.tab ?? this.#options.routes[name]?.tab ?? this.state.tab
    const page = createPage(this.#options, { name, args })
    this.#show({ ...withPages(this.state, tab, [...this.state.pages[tab], page]), tab })
    return page.result as Promise<PageResult<Name> | undefined>
  }

  replace<Name extends PageName>(
    name: Name,
    args: PageArguments[Name],
    replaced: OpenPage = currentPage(this.state),
  ): Promise<PageResult<Name> | undefined> {
    const page = createPage(this.#options, { name, args })
    const tab = this.#tabOf(replaced) ?? this.state.tab
    const pages = this.state.pages[tab]
    const index = pages.indexOf(replaced)
    this.#show(withPages(this.state, tab, [...(index < 0 ? pages : pages.slice(0, index)), page]))
    return page.result as Promise<PageResult<Name> | undefined>
  }

  /** Closes the page and those above it. The first page of a tab stays. */
  pop(result?: unknown, page: OpenPage = currentPage(this.state)): void {
    const tab = this.#tabOf(page)
    if (!tab) return
    const pages = this.state.pages[tab]
    const index = pages.indexOf(page)
    if (index === 0) return
    page.closeWith(result)
    this.#show(withPages(this.state, tab, pages.slice(0, index)))
  }

  popToFirst(tab: Tab = this.state.tab): void {
    this.#show(withPages(this.state, tab, this.state.pages[tab].slice(0, 1)))
  }

  selectTab(tab: Tab): void {
    this.#show({ ...this.state, tab })
  }

  prefetch(name: PageName): void {
    const entry = this.#options.routes[name]
    if (entry) void prefetchRoute(entry)
  }

  /**
   * Loads the code of all pages except those for testers, one after the other, so that they later open
   * without a delay.
   */
  async prefetchAll(): Promise<void> {
    for (const [name, entry] of Object.entries(this.#options.routes))
      if (!name.startsWith('/dev')) await prefetchRoute(entry)
  }

  /** Whether a reload would lose nothing: all tabs show their first page, without overlays. */
  get isAtRoot(): boolean {
    const { backHandlers } = this.#options
    return (
      !backHandlers.overlayCount &&
      tabs.every((tab) => {
        const [first, ...above] = this.state.pages[tab]
        return !above.length && !backHandlers.countOf(first)
      })
    )
  }

  isFirst(page: OpenPage): boolean {
    return tabs.some((tab) => this.state.pages[tab][0] === page)
  }

  /**
   * Returns a navigator that closes or replaces only this page, so that a second tap on its back button can't
   * close another one.
   */
  boundTo(page: OpenPage): Navigator {
    return {
      push: this.push.bind(this),
      replace: (name, args) => this.replace(name, args, page),
      pop: (result) => this.pop(result, page),
      popToFirst: (tab = this.#tabOf(page)) => {
        if (tab) this.popToFirst(tab)
      },
      selectTab: this.selectTab.bind(this),
      prefetch: this.prefetch.bind(this),
    }
  }

  get backStackDepth(): number {
    const { backHandlers } = this.#options
    return backHandlers.overlayCount + backStackDepthOf(this.state, (page) => backHandlers.countOf(page))
  }

  back(): void {
    const { backHandlers } = this.#options
    const page = currentPage(this.state)
    if (backHandlers.overlayCount) backHandlers.handleNewest()
    else if (backHandlers.countOf(page)) backHandlers.handleNewest(page)
    else this.#show(afterBack(this.state))
  }

  snapshotAfter(backCount: number): TabStacks<PageDescriptor> {
    const { backHandlers } = this.#options
    let stacks = this.state
    let remaining = backCount - backHandlers.overlayCount
    while ((remaining -= backHandlers.countOf(currentPage(stacks))) > 0) {
      stacks = afterBack(stacks)
      remaining--
    }
    const { pages } = stacks
    return { tab: stacks.tab, pages: recordByTab((tab) => pages[tab].map((page) => page.snapshot)) }
  }

  /** Opens the pages of a snapshot. Those that are still open keep their state. */
  restore(snapshot: unknown): void {
    const { tab, pages } = snapshot as TabStacks<PageDescriptor>
    if (!tabs.includes(tab)) return
    let stacks: PageStacks = { ...this.state, tab }
    // A reload restores all tabs. Forward restores only the snapshot's tab and the first tab, to which Back
    // leads.
    for (const restoredTab of this.#started ? [tabs[0], tab] : tabs) {
      const openPages = this.state.pages[restoredTab]
      const pageOf = (descriptor: PageDescriptor) =>
        openPages.find((page) => page.descriptor.id === descriptor.id) ??
        createPage(this.#options, descriptor)
      const above = pages[restoredTab]
        .slice(1)
        .filter(({ name }) => name in this.#options.routes)
        .map(pageOf)
      stacks = withPages(stacks, restoredTab, [openPages[0]!, ...above])
    }
    this.#show(stacks)
  }

  #tabOf(page: OpenPage): Tab | undefined {
    return tabs.find((tab) => this.state.pages[tab].includes(page))
  }

  #show(stacks: PageStacks): void {
    const oldPages = Object.values(this.state.pages).flat()
    const newPages = new Set(Object.values(stacks.pages).flat())
    if (this.#started) void currentPage(stacks).load()
    this.emit(stacks)
    for (const page of oldPages) if (!newPages.has(page)) page.closeWith(undefined)
  }
}

function createPage(
  options: PageNavigatorOptions,
  descriptor: Omit<PageDescriptor, 'id'> & { id?: string },
): OpenPage {
  const entry = options.routes[descriptor.name]
  if (!entry) throw new Error(`There is no page ${descriptor.name}`)
  return new OpenPage({ id: `${startId}-${++lastId}`, ...descriptor }, entry, options.services)
}
