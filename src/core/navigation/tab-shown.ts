import { onChange, type StateHolder } from '../state-holder'
import type { Tab } from './navigator'
import type { PageName } from './route'
import { currentPage, type TabStacks } from './stacks'

type Navigation = StateHolder<TabStacks<unknown>>

/**
 * Calls `listener` now if the tab is open, and whenever it is opened later. Returns the unsubscribe function.
 */
export function onTabShown(navigator: Navigation, tab: Tab, listener: () => void): () => void {
  return onConditionMet(navigator, (state) => state.tab === tab, listener)
}

/** Calls `listener` now if the first page of the tab is visible, and whenever it becomes visible later. */
export function onFirstPageShown(navigator: Navigation, tab: Tab, listener: () => void): () => void {
  return onConditionMet(navigator, (state) => isFirstPageShown(state, tab), listener)
}

export function isFirstPageShown(state: TabStacks<unknown>, tab: Tab): boolean {
  return state.tab === tab && state.pages[tab].length === 1
}

type Pages = TabStacks<{ readonly descriptor: { readonly id: string; readonly name: string } }>

/** Calls `listener` now if a page with this name is visible, and whenever one becomes visible later. */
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
