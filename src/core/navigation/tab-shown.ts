import { onChange, type StateHolder } from '../state-holder'
import type { Tab } from './navigator'
import type { PageName } from './route'
import { currentPage, type TabStacks } from './stacks'

type Navigation = StateHolder<TabStacks<unknown>>

/** Reacts once each time the user comes to a tab, and at once if they are there. Gives the function that ends it. */
export function onTabShown(navigator: Navigation, tab: Tab, react: () => void): () => void {
  return whenever(navigator, (state) => state.tab === tab, react)
}

/** Reacts also when the user comes back to the tab's first page from those that lay on it: it may be out of date. */
export function onFirstPageShown(navigator: Navigation, tab: Tab, react: () => void): () => void {
  return whenever(navigator, (state) => isFirstPageShown(state, tab), react)
}

export function isFirstPageShown(state: TabStacks<unknown>, tab: Tab): boolean {
  return state.tab === tab && state.pages[tab].length === 1
}

type Pages = TabStacks<{ readonly descriptor: { readonly id: string; readonly name: string } }>

/** Calls `react` each time a page with this name becomes the visible one, and immediately if one is. */
export function onPageShown(navigator: StateHolder<Pages>, name: PageName, react: () => void): () => void {
  const reactIfShown = () => isPageShown(navigator.state, name) && react()
  reactIfShown()
  return onChange(navigator, (state) => currentPage(state).descriptor.id, reactIfShown)
}

export function isPageShown(state: Pages, name: PageName): boolean {
  return currentPage(state).descriptor.name === name
}

function whenever(navigator: Navigation, isSo: (state: TabStacks<unknown>) => boolean, react: () => void) {
  if (isSo(navigator.state)) react()
  return onChange(navigator, isSo, (now) => now && react())
}
