import { createContext, use } from 'react'
import type { PageArguments, PageName, PageResult } from './route'

export type Tab = 'workshop' | 'ideas' | 'puzzles' | 'network' | 'profile'

/** Opens and closes pages. Each tab has its own stack of pages; `push` uses the current tab by default. */
export interface Navigator {
  /** Resolves with the page's result when it closes; undefined if it closes without one. */
  push<Name extends PageName>(
    name: Name,
    args: PageArguments[Name],
    options?: { tab?: Tab },
  ): Promise<PageResult<Name> | undefined>
  /** Opens a page in place of the one that calls this. */
  replace<Name extends PageName>(name: Name, args: PageArguments[Name]): Promise<PageResult<Name> | undefined>
  /** Closes the page that calls this. */
  pop(result?: unknown): void
  popToFirst(tab?: Tab): void
  selectTab(tab: Tab): void
  /** Loads a page's code in advance. Call this when the user touches the button that will open it. */
  prefetch(name: PageName): void
}

export const NavigatorContext = createContext<Navigator | null>(null)

export function useNavigator(): Navigator {
  const navigator = use(NavigatorContext)
  if (!navigator) throw new Error('useNavigator only works inside the shell')
  return navigator
}
