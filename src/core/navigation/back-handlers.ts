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
  readonly #handlers: BackHandler[] = []
  readonly #listeners = new Set<() => void>()

  /** Of what lies over the pages. */
  get count(): number {
    return this.countOf(undefined)
  }

  /** Of a page's own steps. */
  countOf(page: object | undefined): number {
    return this.#handlers.filter((handler) => handler.page === page).length
  }

  /** Gives the function to call when the overlay has closed, or the step was left, for whatever reason. */
  register(back: () => void, page?: object): () => void {
    const handler = { back, page }
    this.#handlers.push(handler)
    this.#notify()
    return () => this.#remove(handler)
  }

  /** It no longer counts from now on, however long it takes to leave the screen. */
  handleNewest(page?: object): void {
    const newest = this.#handlers.findLast((handler) => handler.page === page)
    if (!newest) return
    this.#remove(newest)
    newest.back()
  }

  readonly subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener)
    return () => void this.#listeners.delete(listener)
  }

  #remove(handler: BackHandler): void {
    const index = this.#handlers.indexOf(handler)
    if (index < 0) return
    this.#handlers.splice(index, 1)
    this.#notify()
  }

  #notify(): void {
    for (const listener of [...this.#listeners]) listener()
  }
}

export const backHandlers = new BackHandlers()
