import type { Tab } from './navigator'

/**
 * In the order of the tab bar. Back leads from the first page of any tab to the first tab, and from there out
 * of the app.
 */
export const tabs = ['workshop', 'ideas', 'puzzles', 'network', 'profile'] as const satisfies readonly Tab[]

/** The open pages of each tab. The last page in the list is on top, and every tab has at least one page. */
export interface TabStacks<Page> {
  readonly tab: Tab
  readonly pages: Readonly<Record<Tab, readonly Page[]>>
}

/** Creates a record with a value for each tab. */
export function recordByTab<Value>(valueOf: (tab: Tab) => Value): Readonly<Record<Tab, Value>> {
  return Object.fromEntries(tabs.map((tab) => [tab, valueOf(tab)])) as Record<Tab, Value>
}

export function currentPage<Page>({ tab, pages }: TabStacks<Page>): Page {
  return pages[tab].at(-1)!
}

/**
 * Returns how often Back can be pressed until it leaves the app. `handlerCountOf`: returns the number of a
 * page's back handlers.
 */
export function backStackDepthOf<Page>(
  { tab, pages }: TabStacks<Page>,
  handlerCountOf: (page: Page) => number,
): number {
  const reachable = tab === tabs[0] ? pages[tab] : [...pages[tab], ...pages[tabs[0]]]
  return reachable.reduce((sum, page) => sum + 1 + handlerCountOf(page), -1)
}

/**
 * Returns the stacks after the user has gone back. From the first page of a tab, Back leads to the first tab.
 */
export function afterBack<Page>(stacks: TabStacks<Page>): TabStacks<Page> {
  const pages = stacks.pages[stacks.tab]
  if (pages.length > 1) return withPages(stacks, stacks.tab, pages.slice(0, -1))
  return { ...stacks, tab: tabs[0] }
}

export function withPages<Page>(stacks: TabStacks<Page>, tab: Tab, pages: readonly Page[]): TabStacks<Page> {
  return { ...stacks, pages: { ...stacks.pages, [tab]: pages } }
}
