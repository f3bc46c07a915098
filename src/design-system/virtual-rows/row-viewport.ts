import { StateHolder } from '../../core/state-holder'
import { findScrollParent } from '../scroll/scroll-parent'
import { layoutRows, type RowLayout, visibleRows, scrollCorrection, type VisibleRange } from './row-layout'

interface RowViewportState extends VisibleRange {
  /** How often rows turned out to be higher or lower than they were taken to be. */
  readonly corrections: number
  /** The key of the row that has the keyboard's focus. */
  readonly focused: string | undefined
}

const emptyLayout = layoutRows([], () => 0, 0)

/** What is seen of a list, and how high its rows are as far as they were drawn. */
export class RowViewport extends StateHolder<RowViewportState> {
  readonly #heights = new Map<string, number>()
  readonly #rows = new ResizeObserver((entries) => this.#measured(entries))
  #list: HTMLElement | undefined
  #places = emptyLayout

  constructor() {
    // Until the list stands, it is taken to begin at the top of the screen.
    super({ from: 0, to: innerHeight, corrections: 0, focused: undefined })
  }

  heightOf(key: string): number | undefined {
    return this.#heights.get(key)
  }

  /** For the `ref` of a row, which names its key in `data-key`. */
  readonly observeRow = (row: HTMLElement | null) => {
    if (row) this.#rows.observe(row)
    return () => {
      if (row) this.#rows.unobserve(row)
    }
  }

  /** Follows the list while it is shown. */
  observeList(list: HTMLElement): () => void {
    const scroller = findScrollParent(list)!
    const isPage = scroller === document.scrollingElement
    const look = () => {
      const from = (isPage ? 0 : scroller.getBoundingClientRect().top) - list.getBoundingClientRect().top
      this.#seen({ from, to: from + scroller.clientHeight })
    }
    const ended = new AbortController()
    const { signal } = ended
    const source = isPage ? document : scroller
    source.addEventListener('scroll', look, { signal, passive: true })
    list.addEventListener('focusin', ({ target }) => this.#focused(list, target as Node), { signal })
    list.addEventListener('focusout', () => this.emit({ focused: undefined }), { signal })
    // What stands above the list may grow and shrink.
    const sizes = new ResizeObserver(look)
    for (const element of [scroller, ...scroller.children]) sizes.observe(element)
    return () => {
      ended.abort()
      sizes.disconnect()
    }
  }

  /** Once the rows have been drawn at their places: what is seen stays where it is. */
  applyLayout(list: HTMLElement, places: RowLayout): void {
    const { from, to } = this.state
    // What was emptied meanwhile begins anew.
    const before = list === this.#list ? this.#places : emptyLayout
    const shift = scrollCorrection(before, places, { from, to })
    const height = `${places.height}px`
    const scroller = shift ? findScrollParent(list) : null
    // To be read first: a lower list may have to be scrolled less.
    const top = scroller?.scrollTop ?? 0
    if (list.style.height !== height) list.style.height = height
    if (scroller) scroller.scrollTop = top + shift
    this.#list = list
    this.#places = places
    this.emit({ from: from + shift, to: to + shift })
  }

  #focused(list: HTMLElement, target: Node): void {
    const row = [...list.children].find((child) => child.contains(target)) as HTMLElement
    this.emit({ focused: row.dataset.key })
  }

  #seen(sight: VisibleRange): void {
    const [first, last] = visibleRows(this.#places, this.state)
    const [nowFirst, nowLast] = visibleRows(this.#places, sight)
    // Nothing is drawn anew as long as the same rows are seen.
    if (first !== nowFirst || last !== nowLast || this.state.from > 0 !== sight.from > 0) this.emit(sight)
  }

  #measured(entries: readonly ResizeObserverEntry[]): void {
    let corrections = 0
    for (const { target, borderBoxSize } of entries) {
      const { dataset, offsetParent } = target as HTMLElement
      // On a page that is being hidden nothing has a height.
      if (!offsetParent) continue
      const key = dataset.key!
      const height = borderBoxSize[0]!.blockSize
      this.#heights.set(key, height)
      if (height !== this.#places.heights[this.#places.keys.indexOf(key)]) corrections++
    }
    if (corrections) this.emit({ corrections: this.state.corrections + corrections })
  }
}
