/** What the browser's Back and Forward move through. */
export interface BackTarget {
  /** How often Back can be pressed until the app is left. */
  readonly backsLeft: number
  back(): void
  /** What the browser keeps of the app as it would stand after so many Backs. Plain data only. */
  placeAfter(backs: number): unknown
  /** Forward, or a reload, came to a place that was kept. */
  restore(place: unknown): void
}

interface KeptEntry {
  /** How many entries of the app lie below this one. */
  readonly step: number
  readonly place: unknown
  /** The step that the user last touched before this one: Firefox's Back passes over all between. */
  readonly below?: number
}

/** In milliseconds. After a reload the steps of a page come back only with what it loads. */
const comingBack = 5000

/**
 * Keeps as many entries in the browser's history as there are Backs until the app is left.
 *
 * A browser skips entries that a page has added without being touched since the last Back. So entries are only added
 * after a tap; Back uses them up, and what is missing is made up for at the next tap.
 */
export class BrowserHistory {
  #step = 0
  /** Where our own `history.go` is on its way to. */
  #goingTo: number | null = null
  #touched = false
  #lastTouched = 0
  #below = 0
  #settling = false
  #isComingBack = false

  constructor(
    private readonly app: BackTarget,
    private readonly window: Window,
  ) {}

  /** Gives false when the browser has kept nothing: the app was opened anew. */
  start(): boolean {
    const kept = readEntry(this.window.history.state)
    if (kept) {
      this.#step = kept.step
      this.#below = kept.below ?? 0
      this.#isComingBack = true
      setTimeout(() => {
        this.#isComingBack = false
        this.changed()
      }, comingBack)
      this.app.restore(kept.place)
    }
    this.window.addEventListener('popstate', this.#moved)
    // Everything that a browser takes for a touch ends in one of these.
    for (const type of ['pointerup', 'click', 'keydown'])
      this.window.addEventListener(type, this.#tapped, true)
    this.changed()
    return Boolean(kept)
  }

  stop(): void {
    this.window.removeEventListener('popstate', this.#moved)
    for (const type of ['pointerup', 'click', 'keydown'])
      this.window.removeEventListener(type, this.#tapped, true)
  }

  /** Whatever changes in the same moment, such as a page that closes for another one, is one step. */
  readonly changed = (): void => {
    if (this.#settling) return
    this.#settling = true
    setTimeout(() => {
      this.#settling = false
      this.#settle()
    })
  }

  readonly #tapped = (event: Event): void => {
    // A mouse's own back button is no tap on the page.
    if ('button' in event && Number(event.button) > 2) return
    this.#touched = true
    this.#lastTouched = this.#step
    this.#isComingBack = false
    if (this.app.backsLeft !== this.#step) this.changed()
  }

  readonly #moved = (event: PopStateEvent): void => {
    const kept = readEntry(event.state)
    const arrived = kept?.step ?? 0
    const expected = this.#goingTo ?? this.#step
    const isOurs = this.#goingTo !== null
    this.#goingTo = null
    this.#step = arrived
    const isSkip = arrived < expected - 1 && arrived === this.#below
    // What lies below may have been touched since the entry was kept.
    this.#below = Math.max(kept?.below ?? 0, this.#lastTouched < arrived ? this.#lastTouched : 0)
    // Chromium goes too far soon after a reload. The app stays where it is, and gets back the entries that it needs.
    if (isOurs && arrived < expected) return this.changed()
    if (arrived !== expected) this.#touched = isSkip
    if (kept && arrived > expected) this.app.restore(kept.place)
    if (isSkip) this.app.back()
    else for (let step = arrived; step < expected; step++) this.app.back()
    this.changed()
  }

  #settle(): void {
    if (this.#goingTo !== null) return
    const { history } = this.window
    const wanted = this.app.backsLeft
    if (wanted < this.#step) {
      if (this.#isComingBack) return
      this.#goingTo = wanted
      history.go(wanted - this.#step)
      return
    }
    const isLonger = this.#touched && wanted > this.#step
    const entry = (): KeptEntry => ({
      step: this.#step,
      place: this.app.placeAfter(isLonger ? wanted - this.#step : 0),
      below: this.#below,
    })
    history.replaceState(entry(), '')
    if (!isLonger) return
    this.#below = this.#step
    while (this.#step < wanted) {
      this.#step++
      history.pushState(entry(), '')
    }
  }
}

function readEntry(state: unknown): KeptEntry | undefined {
  const entry = state as Partial<KeptEntry> | null
  return typeof entry?.step === 'number' && 'place' in entry ? (entry as KeptEntry) : undefined
}
