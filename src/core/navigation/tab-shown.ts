import { onChange, type StateHolder } from '../state-holder'
import type { Tab } from './navigator'
import type { Stacks } from './stacks'

/** Reacts whenever a tab's first page comes to be seen, and at once if it is. Gives the function that ends it. */
export function onTabShown(navigator: StateHolder<Stacks<unknown>>, tab: Tab, react: () => void): () => void {
  const isSeen = (state: Stacks<unknown>) => state.tab === tab && state.pages[tab].length === 1
  if (isSeen(navigator.state)) react()
  return onChange(navigator, isSeen, (now) => now && react())
}
