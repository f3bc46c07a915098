import { shownPage, type Stacks } from '../../core/navigation/stacks'
import type { AnyRouteEntry } from '../../core/navigation/route'
import { onChange, StateHolder } from '../../core/state-holder'

interface TabsState {
  readonly barShown: boolean
  /** Something on the profile tab waits for the user. */
  readonly profileDot: boolean
}

/** In milliseconds. */
const showDelay = 300

/** The floating tab bar: when it is there, and what it has to say. */
export class TabsBloc extends StateHolder<TabsState> {
  #timer: ReturnType<typeof setTimeout> | undefined
  #hasPageBar = false
  #isCovered = false

  constructor(
    navigator: StateHolder<Stacks<{ readonly place: { readonly name: string } }>>,
    private readonly routes: Readonly<Record<string, Pick<AnyRouteEntry, 'hasTabBar' | 'tabBarDelay'>>>,
  ) {
    super({ barShown: false, profileDot: false })
    const pageName = () => shownPage(navigator.state).place.name
    this.#pageShown(pageName())
    this.onClose(onChange(navigator, shownPage, () => this.#pageShown(pageName())))
    this.onClose(() => clearTimeout(this.#timer))
  }

  setProfileDot(profileDot: boolean): void {
    this.emit({ profileDot })
  }

  /** Something lies over the whole page for a while. */
  setCovered(isCovered: boolean): void {
    this.#isCovered = isCovered
    this.#show()
  }

  #show(hasPageBar = this.#hasPageBar): void {
    this.#hasPageBar = hasPageBar
    this.emit({ barShown: hasPageBar && !this.#isCovered })
  }

  /** The newest page decides: a bar that was about to come doesn't lie over the page that was opened since. */
  #pageShown(name: string): void {
    clearTimeout(this.#timer)
    const { hasTabBar = true, tabBarDelay: delay = hasTabBar ? showDelay : 0 } = this.routes[name] ?? {}
    if (delay) this.#timer = setTimeout(() => this.#show(hasTabBar), delay)
    else this.#show(hasTabBar)
  }
}
