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

  /** The newest page decides: a bar that was about to come doesn't lie over the page that was opened since. */
  #pageShown(name: string): void {
    clearTimeout(this.#timer)
    const { hasTabBar: barShown = true, tabBarDelay: delay = barShown ? showDelay : 0 } =
      this.routes[name] ?? {}
    if (delay) this.#timer = setTimeout(() => this.emit({ barShown }), delay)
    else this.emit({ barShown })
  }
}
