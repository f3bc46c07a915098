import { onChange, type StateHolder } from '../state-holder'
import type { Tab } from './navigator'
import type { PageName } from './route'
import { currentPage, type TabStacks } from './stacks'

type Navigation = StateHolder<TabStacks<unknown>>

/** Reacts once each time the user comes to a tab, and at once if they are there. Gives the function that ends it. */
export function onTabShown(navigator: Navigation, tab: Tab, listener: () => void): () => void {
  return onConditionMet(navigator, (state) => state.tab === tab, listener)
}

/** Reacts also when the user comes back to the tab's first page from those that lay on it: it may be out of date. */
export function onFirstPageShown(navigator: Navigation, tab: Tab, listener: () => void): () => void {
  return onConditionMet(navigator, (state) => isFirstPageShown(state, tab), listener)
}

export function isFirstPageShown(state: TabStacks<unknown>, tab: Tab): boolean {
  return state.tab === tab && state.pages[tab].length === 1
}

type Pages = TabStacks<{ readonly descriptor: { readonly id: string; readonly name: string } }>

/** Calls `react` each time a page with this name becomes the visible one, and immediately if one is. */
export function onPageShown(navigator: StateHolder<Pages>, name: PageName, listener: () => void): () => void {
  const notifyIfShown = () => isPageShown(navigator.state, name) && listener()
  notifyIfShown()
  return onChange(navigator, (state) => currentPage(state).descriptor.id, notifyIfShown)
}

export function isPageShown(state: Pages, name: PageName): boolean {
  return currentPage(state).descriptor.name === name
}

function onConditionMet(
  navigator: Navigation,
  condition: (state: TabStacks<unknown>) => boolean,
  listener: () => void,
) {
  if (condition(navigator.state)) listener()
  return onChange(navigator, condition, (isMet) => isMet && listener())
}
