/** What the browser's Back and Forward move through. */
export interface BackTarget {
  /** How often Back can be pressed until the app is left. */
  readonly backStackDepth: number
  back(): void
  /** What the browser keeps of the app as it would stand after so many Backs. Plain data only. */
  snapshotAfter(backCount: number): unknown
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
  #depth = 0
  /** Where our own `history.go` is on its way to. */
  #pendingDepth: number | null = null
  #hasUserActivation = false
  #lastActivatedDepth = 0
  #lowerActivatedDepth = 0
  #isSyncScheduled = false
  #isRestoring = false

  constructor(
    private readonly app: BackTarget,
    private readonly window: Window,
  ) {}

  /** Gives false when the browser has kept nothing: the app was opened anew. */
  start(): boolean {
    const entry = readEntry(this.window.history.state)
    if (entry) {
      this.#depth = entry.step
      this.#lowerActivatedDepth = entry.below ?? 0
      this.#isRestoring = true
      setTimeout(() => {
        this.#isRestoring = false
        this.scheduleSync()
      }, restoreGraceMs)
      this.app.restore(entry.place)
    }
    this.window.addEventListener('popstate', this.#onPopState)
    // Everything that a browser takes for a touch ends in one of these.
    for (const type of ['pointerup', 'click', 'keydown'])
      this.window.addEventListener(type, this.#onUserActivation, true)
    this.scheduleSync()
    return Boolean(entry)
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
    this.#lastActivatedDepth = this.#depth
    this.#isRestoring = false
    if (this.app.backStackDepth !== this.#depth) this.scheduleSync()
  }

  readonly #onPopState = (event: PopStateEvent): void => {
    const entry = readEntry(event.state)
    const newDepth = entry?.step ?? 0
    const expectedDepth = this.#pendingDepth ?? this.#depth
    const isOwnNavigation = this.#pendingDepth !== null
    this.#pendingDepth = null
    this.#depth = newDepth
    const hasSkippedEntries = newDepth < expectedDepth - 1 && newDepth === this.#lowerActivatedDepth
    // What lies below may have been touched since the entry was kept.
    this.#lowerActivatedDepth = Math.max(
      entry?.below ?? 0,
      this.#lastActivatedDepth < newDepth ? this.#lastActivatedDepth : 0,
    )
    // Chromium goes too far soon after a reload. The app stays where it is, and gets back the entries that it needs.
    if (isOwnNavigation && newDepth < expectedDepth) return this.scheduleSync()
    if (newDepth !== expectedDepth) this.#hasUserActivation = hasSkippedEntries
    if (entry && newDepth > expectedDepth) this.app.restore(entry.place)
    if (hasSkippedEntries) this.app.back()
    else for (let depth = newDepth; depth < expectedDepth; depth++) this.app.back()
    this.scheduleSync()
  }

  #sync(): void {
    if (this.#pendingDepth !== null) return
    const { history } = this.window
    const targetDepth = this.app.backStackDepth
    if (targetDepth < this.#depth) {
      if (this.#isRestoring) return
      this.#pendingDepth = targetDepth
      history.go(targetDepth - this.#depth)
      return
    }
    const canAddEntries = this.#hasUserActivation && targetDepth > this.#depth
    const createEntry = (): HistoryEntry => ({
      step: this.#depth,
      place: this.app.snapshotAfter(canAddEntries ? targetDepth - this.#depth : 0),
      below: this.#lowerActivatedDepth,
    })
    history.replaceState(createEntry(), '')
    if (!canAddEntries) return
    this.#lowerActivatedDepth = this.#depth
    while (this.#depth < targetDepth) {
      this.#depth++
      history.pushState(createEntry(), '')
    }
  }
}

function readEntry(state: unknown): HistoryEntry | undefined {
  const entry = state as Partial<HistoryEntry> | null
  return typeof entry?.step === 'number' && 'place' in entry ? (entry as HistoryEntry) : undefined
}
