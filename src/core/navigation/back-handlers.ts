interface BackHandler {
  readonly back: () => void
  /** Whose step it is; undefined for what lies over all pages. */
  readonly page: object | undefined
}

/**
 * What Back does before it moves between pages. It closes the newest of the sheets, dialogs and menus that lie over
 * them, then leads out of the shown page's own steps, such as a search. A page keeps those while others cover it. The
 * shell has an entry of history for each.
 */
export class BackHandlers {
  readonly #steps: BackHandler[] = []
  readonly #listeners = new Set<() => void>()

  /** Of what lies over the pages. */
  get count(): number {
    return this.countOf(undefined)
  }

  /** Of a page's own steps. */
  countOf(page: object | undefined): number {
    return this.#steps.filter((step) => step.page === page).length
  }

  /** Gives the function to call when the overlay has closed, or the step was left, for whatever reason. */
  register(back: () => void, page?: object): () => void {
    const step = { back, page }
    this.#steps.push(step)
    this.#changed()
    return () => this.#remove(step)
  }

  /** It no longer counts from now on, however long it takes to leave the screen. */
  handleNewest(page?: object): void {
    const newest = this.#steps.findLast((step) => step.page === page)
    if (!newest) return
    this.#remove(newest)
    newest.back()
  }

  readonly subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener)
    return () => void this.#listeners.delete(listener)
  }

  #remove(step: BackHandler): void {
    const at = this.#steps.indexOf(step)
    if (at < 0) return
    this.#steps.splice(at, 1)
    this.#changed()
  }

  #changed(): void {
    for (const listener of [...this.#listeners]) listener()
  }
}

export const backHandlers = new BackHandlers()
