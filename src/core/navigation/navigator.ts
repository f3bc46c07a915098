import { createContext, use } from 'react'
import type { PageArguments, PageName, PageResult } from './route'

export type Tab = 'workshop' | 'ideas' | 'puzzles' | 'network' | 'profile'

/** Moves between pages. Each tab has its own stack; a page is opened on the shown tab unless another is named. */
export interface Navigator {
  /** The promise gives the page's result once it has closed; undefined when it closed without one. */
  push<Name extends PageName>(
    name: Name,
    args: PageArguments[Name],
    options?: { tab?: Tab },
  ): Promise<PageResult<Name> | undefined>
  /** Puts a page in the place of the top one. */
  replace<Name extends PageName>(name: Name, args: PageArguments[Name]): Promise<PageResult<Name> | undefined>
  /** Closes the page that calls it, with its result if it has one. */
  pop(result?: unknown): void
  popToFirst(tab?: Tab): void
  selectTab(tab: Tab): void
  /** Loads a page's code while the finger is still down, so that it stands at once. */
  prefetch(name: PageName): void
}

export const NavigatorContext = createContext<Navigator | null>(null)

export function useNavigator(): Navigator {
  const navigator = use(NavigatorContext)
  if (!navigator) throw new Error('useNavigator only works inside the shell')
  return navigator
}
