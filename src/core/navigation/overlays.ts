/**
 * Sheets, dialogs and menus that lie over the pages. Back closes the newest one before it moves between pages,
 * so the shell keeps one more step of history while any is open.
 */
export class Overlays {
  readonly #open: (() => void)[] = []
  readonly #listeners = new Set<() => void>()

  get count(): number {
    return this.#open.length
  }

  /** Gives the function to call when the overlay has closed, for whatever reason. */
  opened(close: () => void): () => void {
    this.#open.push(close)
    this.#changed()
    return () => {
      const at = this.#open.indexOf(close)
      if (at < 0) return
      this.#open.splice(at, 1)
      this.#changed()
    }
  }

  /** It no longer counts from now on, however long it takes to leave the screen. */
  closeNewest(): void {
    const close = this.#open.pop()
    if (!close) return
    this.#changed()
    close()
  }

  readonly subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener)
    return () => void this.#listeners.delete(listener)
  }

  #changed(): void {
    for (const listener of [...this.#listeners]) listener()
  }
}

export const overlays = new Overlays()
