import { shownPage, type Stacks } from '../../core/navigation/stacks'
import { onChange, StateHolder } from '../../core/state-holder'

interface TabsState {
  readonly barShown: boolean
  /** Something on the profile tab waits for the user. */
  readonly profileDot: boolean
}

/** Milliseconds after which the bar follows a change of page. */
const hides: Readonly<Record<string, number>> = {
  '/ideaDetail': 0,
  '/pomHowTo': 0,
  // The scanner comes up from below and covers the bar.
  '/scanner': 20,
  '/puzzleScreen': 0,
  '/takePuzzlePhotoScreen': 0,
  '/profileEditScreen': 0,
  '/settingsScreen': 0,
  '/aboutAppScreen': 0,
  '/accountScreenScreen': 0,
  '/scanEdit': 0,
  '/pocketEditSuccess': 0,
  '/builder': 0,
  '/takeCraftPhotoScreen': 0,
  '/photoFullScreen': 0,
  '/webViewScreen': 0,
  '/scansFeed': 0,
  '/scan': 0,
}
const shows: Readonly<Record<string, number>> = { '/userProfileScreen': 0, '/likeScreen': 0 }
const SHOW_DELAY = 300

/** The floating tab bar: when it is there, and what it has to say. */
export class TabsBloc extends StateHolder<TabsState> {
  #timer: ReturnType<typeof setTimeout> | undefined

  constructor(navigator: StateHolder<Stacks<{ readonly place: { readonly name: string } }>>) {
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
    const barShown = !(name in hides)
    const delay = hides[name] ?? shows[name] ?? SHOW_DELAY
    if (delay) this.#timer = setTimeout(() => this.emit({ barShown }), delay)
    else this.emit({ barShown })
  }
}
