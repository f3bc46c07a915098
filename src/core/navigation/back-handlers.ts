interface BackHandler {
  readonly back: () => void
  /** The page to which the handler belongs; undefined for an overlay. */
  readonly page: object | undefined
}

/**
 * What Back does before it closes a page: it closes the newest overlay (sheet, dialog or menu), then runs the
 * page's own handlers, such as for leaving a search. The browser's history has an entry for each overlay and
 * each handler of a page.
 */
export class BackHandlers {
  readonly #handlers: BackHandler[] = []
  readonly #listeners = new Set<() => void>()

  get overlayCount(): number {
    return this.countOf(undefined)
  }

  /** Number of the page's handlers. They stay registered while other pages cover it. */
  countOf(page: object | undefined): number {
    return this.#handlers.filter((handler) => handler.page === page).length
  }

  /**
   * Returns the function that unregisters the handler. Call it as soon as the overlay or search has closed,
   * even if the user didn't use Back.
   */
  register(back: () => void, page?: object): () => void {
    const handler = { back, page }
    this.#handlers.push(handler)
    this.#notify()
    return () => this.#remove(handler)
  }

  /**
   * Runs the newest handler of the page, or of all overlays if `page` is undefined. Unregisters it first, so
   * that `overlayCount` doesn't include an overlay that is still disappearing.
   */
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
