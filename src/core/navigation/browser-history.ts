/** The app's pages, as `BrowserHistory` sees them. */
export interface BackTarget {
  /** How often Back can be pressed until it leaves the app. */
  readonly backStackDepth: number
  back(): void
  /** Plain data that describes the open pages after Back has been pressed `backCount` times. */
  snapshotAfter(backCount: number): unknown
  /** Reopens the pages that a snapshot describes. Called after Forward or a reload. */
  restore(snapshot: unknown): void
}

interface HistoryEntry {
  /** Number of the app's entries below this one. */
  readonly step: number
  /** Snapshot of the open pages. */
  readonly place: unknown
  /**
   * `step` of the nearest entry below this one on which the user has tapped. Firefox's Back skips all entries
   * between the two.
   */
  readonly below?: number
}

/**
 * After a reload, some pages register their back handlers only when their data has loaded. The history entries
 * of such handlers are kept for this long.
 */
const restoreGraceMs = 5000

/** Each tap, click or key press that browsers count as user activation fires one of these events. */
const userActivationEvents = ['pointerup', 'click', 'keydown']

/**
 * Keeps as many entries in the browser's history as Back can be pressed in the app.
 *
 * When the user presses Back, browsers skip entries that a page has added without a tap. Missing entries are
 * therefore only added after the next tap.
 */
export class BrowserHistory {
  /** Number of the app's history entries below the current one. */
  #depth = 0
  /** Value of `#depth` after our pending call of `history.go`; null if none is pending. */
  #pendingDepth: number | null = null
  #hasUserActivation = false
  #lastActivatedDepth = 0
  /** Depth of the nearest entry below the current one on which the user has tapped; 0 if there is none. */
  #lowerActivatedDepth = 0
  #isSyncScheduled = false
  #isRestoring = false

  constructor(
    private readonly app: BackTarget,
    private readonly window: Window,
  ) {}

  /** Restores the open pages after a reload. Returns false if there was nothing to restore. */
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
    for (const type of userActivationEvents) this.window.addEventListener(type, this.#onUserActivation, true)
    this.scheduleSync()
    return Boolean(entry)
  }

  /** Stops listening to the browser. Only tests call this, to simulate a reload. */
  stop(): void {
    this.window.removeEventListener('popstate', this.#onPopState)
    for (const type of userActivationEvents)
      this.window.removeEventListener(type, this.#onUserActivation, true)
  }

  /**
   * Updates the browser's history once for all changes that are made at the same time, such as closing a page
   * and opening another.
   */
  readonly scheduleSync = (): void => {
    if (this.#isSyncScheduled) return
    this.#isSyncScheduled = true
    setTimeout(() => {
      this.#isSyncScheduled = false
      this.#sync()
    })
  }

  readonly #onUserActivation = (event: Event): void => {
    // The back button of a mouse doesn't count as a tap on the page.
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
    // `entry.below` may be outdated: since the entry was stored, the user may have gone back and tapped on a
    // lower entry.
    this.#lowerActivatedDepth = Math.max(
      entry?.below ?? 0,
      this.#lastActivatedDepth < newDepth ? this.#lastActivatedDepth : 0,
    )
    // Soon after a reload, `history.go` takes Chromium back too far. The pages stay open, and `#sync` adds
    // the missing entries.
    if (isOwnNavigation && newDepth < expectedDepth) return this.scheduleSync()
    // If Firefox has skipped entries, it has stopped at one on which the user has tapped. It won't skip that
    // one, so new entries can be added above it without another tap.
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
