import type { Tab } from './navigator'

/** In the order in which they are shown. Back ends on the first one before it leaves the app. */
export const tabs = ['workshop', 'ideas', 'puzzles', 'network', 'profile'] as const satisfies readonly Tab[]

/** The pages of every tab, the first at the bottom; no tab is ever empty. */
export interface Stacks<Page> {
  readonly tab: Tab
  readonly pages: Readonly<Record<Tab, readonly Page[]>>
}

export function shownPage<Page>({ tab, pages }: Stacks<Page>): Page {
  return pages[tab].at(-1)!
}

/** How often Back can be pressed until the app is left. */
export function backsLeft<Page>({ tab, pages }: Stacks<Page>): number {
  return pages[tab].length - 1 + (tab === tabs[0] ? 0 : pages[tabs[0]].length)
}

/** One Back: to the page below, from a tab's first page to the first tab. */
export function afterBack<Page>(stacks: Stacks<Page>): Stacks<Page> {
  const pages = stacks.pages[stacks.tab]
  if (pages.length > 1) return withPages(stacks, stacks.tab, pages.slice(0, -1))
  return { ...stacks, tab: tabs[0] }
}

export function withPages<Page>(stacks: Stacks<Page>, tab: Tab, pages: readonly Page[]): Stacks<Page> {
  return { ...stacks, pages: { ...stacks.pages, [tab]: pages } }
}
