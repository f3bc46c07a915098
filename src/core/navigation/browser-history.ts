/** What the browser's Back and Forward move through. */
export interface BackTarget {
  /** How often Back can be pressed until the app is left. */
  readonly backStackDepth: number
  back(): void
  /** What the browser keeps of the app as it would stand after so many Backs. Plain data only. */
  snapshotAfter(backs: number): unknown
  /** Forward, or a reload, came to a place that was kept. */
  restore(snapshot: unknown): void
}

interface HistoryEntry {
  /** How many entries of the app lie below this one. */
  readonly step: number
  readonly place: unknown
  /** The step that the user last touched before this one: Firefox's Back passes over all between. */
  readonly below?: number
}

/** In milliseconds. After a reload the steps of a page come back only with what it loads. */
const restoreGraceMs = 5000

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
  #hasUserActivation = false
  #lastActivatedStep = 0
  #lowerActivatedStep = 0
  #isSyncScheduled = false
  #isRestoring = false

  constructor(
    private readonly app: BackTarget,
    private readonly window: Window,
  ) {}

  /** Gives false when the browser has kept nothing: the app was opened anew. */
  start(): boolean {
    const kept = readEntry(this.window.history.state)
    if (kept) {
      this.#step = kept.step
      this.#lowerActivatedStep = kept.below ?? 0
      this.#isRestoring = true
      setTimeout(() => {
        this.#isRestoring = false
        this.scheduleSync()
      }, restoreGraceMs)
      this.app.restore(kept.place)
    }
    this.window.addEventListener('popstate', this.#onPopState)
    // Everything that a browser takes for a touch ends in one of these.
    for (const type of ['pointerup', 'click', 'keydown'])
      this.window.addEventListener(type, this.#onUserActivation, true)
    this.scheduleSync()
    return Boolean(kept)
  }

  stop(): void {
    this.window.removeEventListener('popstate', this.#onPopState)
    for (const type of ['pointerup', 'click', 'keydown'])
      this.window.removeEventListener(type, this.#onUserActivation, true)
  }

  /** Whatever changes in the same moment, such as a page that closes for another one, is one step. */
  readonly scheduleSync = (): void => {
    if (this.#isSyncScheduled) return
    this.#isSyncScheduled = true
    setTimeout(() => {
      this.#isSyncScheduled = false
      this.#sync()
    })
  }

  readonly #onUserActivation = (event: Event): void => {
    // A mouse's own back button is no tap on the page.
    if ('button' in event && Number(event.button) > 2) return
    this.#hasUserActivation = true
    this.#lastActivatedStep = this.#step
    this.#isRestoring = false
    if (this.app.backStackDepth !== this.#step) this.scheduleSync()
  }

  readonly #onPopState = (event: PopStateEvent): void => {
    const kept = readEntry(event.state)
    const arrived = kept?.step ?? 0
    const expected = this.#goingTo ?? this.#step
    const isOurs = this.#goingTo !== null
    this.#goingTo = null
    this.#step = arrived
    const isSkip = arrived < expected - 1 && arrived === this.#lowerActivatedStep
    // What lies below may have been touched since the entry was kept.
    this.#lowerActivatedStep = Math.max(
      kept?.below ?? 0,
      this.#lastActivatedStep < arrived ? this.#lastActivatedStep : 0,
    )
    // Chromium goes too far soon after a reload. The app stays where it is, and gets back the entries that it needs.
    if (isOurs && arrived < expected) return this.scheduleSync()
    if (arrived !== expected) this.#hasUserActivation = isSkip
    if (kept && arrived > expected) this.app.restore(kept.place)
    if (isSkip) this.app.back()
    else for (let step = arrived; step < expected; step++) this.app.back()
    this.scheduleSync()
  }

  #sync(): void {
    if (this.#goingTo !== null) return
    const { history } = this.window
    const wanted = this.app.backStackDepth
    if (wanted < this.#step) {
      if (this.#isRestoring) return
      this.#goingTo = wanted
      history.go(wanted - this.#step)
      return
    }
    const isLonger = this.#hasUserActivation && wanted > this.#step
    const entry = (): HistoryEntry => ({
      step: this.#step,
      place: this.app.snapshotAfter(isLonger ? wanted - this.#step : 0),
      below: this.#lowerActivatedStep,
    })
    history.replaceState(entry(), '')
    if (!isLonger) return
    this.#lowerActivatedStep = this.#step
    while (this.#step < wanted) {
      this.#step++
      history.pushState(entry(), '')
    }
  }
}

function readEntry(state: unknown): HistoryEntry | undefined {
  const entry = state as Partial<HistoryEntry> | null
  return typeof entry?.step === 'number' && 'place' in entry ? (entry as HistoryEntry) : undefined
}
