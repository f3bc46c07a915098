import { currentPage, type TabStacks } from '../../core/navigation/stacks'
import type { AnyRouteEntry } from '../../core/navigation/route'
import { onChange, StateHolder } from '../../core/state-holder'

interface TabsState {
  readonly isBarVisible: boolean
  /** Something on the profile tab waits for the user. */
  readonly hasProfileDot: boolean
}

/** In milliseconds. */
const tabBarShowDelayMs = 300

/** The floating tab bar: when it is there, and what it has to say. */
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

  /** Something lies over the whole page for a while. */
  setCovered(isCovered: boolean): void {
    this.#isCovered = isCovered
    this.#updateBar()
  }

  #updateBar(pageHasTabBar = this.#pageHasTabBar): void {
    this.#pageHasTabBar = pageHasTabBar
    this.emit({ isBarVisible: pageHasTabBar && !this.#isCovered })
  }

  /** The newest page decides: a bar that was about to come doesn't lie over the page that was opened since. */
  #pageShown(name: string): void {
    clearTimeout(this.#timer)
    const { hasTabBar = true, tabBarDelayMs: delay = hasTabBar ? tabBarShowDelayMs : 0 } =
      this.routes[name] ?? {}
    if (delay) this.#timer = setTimeout(() => this.#updateBar(hasTabBar), delay)
    else this.#updateBar(hasTabBar)
  }
}
