import { currentPage, type TabStacks } from '../../core/navigation/stacks'
import type { AnyRouteEntry } from '../../core/navigation/route'
import { onChange, StateHolder } from '../../core/state-holder'

interface TabsState {
  readonly isBarVisible: boolean
  /** Whether something on the profile tab needs the user's attention. */
  readonly hasProfileDot: boolean
}

const tabBarShowDelayMs = 300

/** Visibility of the floating tab bar, and the dot on its profile tab. */
export class TabsBloc extends StateHolder<TabsState> {
  #timer: ReturnType<typeof setTimeout> | undefined
  #pageHasTabBar = false
  #isCovered = false

  constructor(
    navigator: StateHolder<TabStacks<{ readonly descriptor: { readonly name: string } }>>,
    private readonly routes: Readonly<Record<string, Pick<AnyRouteEntry, 'hasTabBar' | 'tabBarDelayMs'>>>,
  ) {
    super({ isBarVisible: false, hasProfileDot: false })
    const pageName = () => currentPage(navigator.state).descriptor.name
    this.#pageShown(pageName())
    this.onClose(onChange(navigator, currentPage, () => this.#pageShown(pageName())))
    this.onClose(() => clearTimeout(this.#timer))
  }

  setProfileDot(hasProfileDot: boolean): void {
    this.emit({ hasProfileDot })
  }

  /** Hides the tab bar while something covers the whole page, such as a tip. */
  setCovered(isCovered: boolean): void {
    this.#isCovered = isCovered
    this.#updateBar()
  }

  #updateBar(pageHasTabBar = this.#pageHasTabBar): void {
    this.#pageHasTabBar = pageHasTabBar
    this.emit({ isBarVisible: pageHasTabBar && !this.#isCovered })
  }

  /** Cancels a pending change, so that the tab bar doesn't appear above a page that has been opened since. */
  #pageShown(name: string): void {
    clearTimeout(this.#timer)
    const { hasTabBar = true, tabBarDelayMs: delay = hasTabBar ? tabBarShowDelayMs : 0 } =
      this.routes[name] ?? {}
    if (delay) this.#timer = setTimeout(() => this.#updateBar(hasTabBar), delay)
    else this.#updateBar(hasTabBar)
  }
}
