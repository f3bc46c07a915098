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
  readonly #rowObserver = new ResizeObserver((entries) => this.#handleResize(entries))
  #list: HTMLElement | undefined
  #layout = emptyLayout

  constructor() {
    // Until the list stands, it is taken to begin at the top of the screen.
    super({ from: 0, to: innerHeight, corrections: 0, focused: undefined })
  }

  heightOf(key: string): number | undefined {
    return this.#heights.get(key)
  }

  /** For the `ref` of a row, which names its key in `data-key`. */
  readonly observeRow = (row: HTMLElement | null) => {
    if (row) this.#rowObserver.observe(row)
    return () => {
      if (row) this.#rowObserver.unobserve(row)
    }
  }

  /** Follows the list while it is shown. */
  observeList(list: HTMLElement): () => void {
    const scroller = findScrollParent(list)!
    const isPage = scroller === document.scrollingElement
    const update = () => {
      const from = (isPage ? 0 : scroller.getBoundingClientRect().top) - list.getBoundingClientRect().top
      this.#updateVisibleRange({ from, to: from + scroller.clientHeight })
    }
    const controller = new AbortController()
    const { signal } = controller
    const source = isPage ? document : scroller
    source.addEventListener('scroll', update, { signal, passive: true })
    list.addEventListener('focusin', ({ target }) => this.#handleFocus(list, target as Node), { signal })
    list.addEventListener('focusout', () => this.emit({ focused: undefined }), { signal })
    // What stands above the list may grow and shrink.
    const sizeObserver = new ResizeObserver(update)
    for (const element of [scroller, ...scroller.children]) sizeObserver.observe(element)
    return () => {
      controller.abort()
      sizeObserver.disconnect()
    }
  }

  /** Once the rows have been drawn at their places: what is seen stays where it is. */
  applyLayout(list: HTMLElement, layout: RowLayout): void {
    const { from, to } = this.state
    // What was emptied meanwhile begins anew.
    const before = list === this.#list ? this.#layout : emptyLayout
    const shift = scrollCorrection(before, layout, { from, to })
    const height = `${layout.height}px`
    const scroller = shift ? findScrollParent(list) : null
    // To be read first: a lower list may have to be scrolled less.
    const top = scroller?.scrollTop ?? 0
    if (list.style.height !== height) list.style.height = height
    if (scroller) scroller.scrollTop = top + shift
    this.#list = list
    this.#layout = layout
    this.emit({ from: from + shift, to: to + shift })
  }

  #handleFocus(list: HTMLElement, target: Node): void {
    const row = [...list.children].find((child) => child.contains(target)) as HTMLElement
    this.emit({ focused: row.dataset.key })
  }

  #updateVisibleRange(visible: VisibleRange): void {
    const [first, last] = visibleRows(this.#layout, this.state)
    const [nowFirst, nowLast] = visibleRows(this.#layout, visible)
    // Nothing is drawn anew as long as the same rows are seen.
    if (first !== nowFirst || last !== nowLast || this.state.from > 0 !== visible.from > 0) this.emit(visible)
  }

  #handleResize(entries: readonly ResizeObserverEntry[]): void {
    let corrections = 0
    for (const { target, borderBoxSize } of entries) {
      const { dataset, offsetParent } = target as HTMLElement
      // On a page that is being hidden nothing has a height.
      if (!offsetParent) continue
      const key = dataset.key!
      const height = borderBoxSize[0]!.blockSize
      this.#heights.set(key, height)
      if (height !== this.#layout.heights[this.#layout.keys.indexOf(key)]) corrections++
    }
    if (corrections) this.emit({ corrections: this.state.corrections + corrections })
  }
}
