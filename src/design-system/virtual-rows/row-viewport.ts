import { StateHolder } from '../../core/state-holder'
import { findScrollParent } from '../scroll/scroll-parent'
import { layoutRows, type RowLayout, visibleRows, scrollCorrection, type VisibleRange } from './row-layout'

interface RowViewportState extends VisibleRange {
  /**
   * Number of rows so far whose measured height differed from the estimated one. When it changes, the
   * positions of all rows are calculated again.
   */
  readonly corrections: number
  /** Key of the row that contains the focused element. */
  readonly focused: string | undefined
}

const emptyLayout = layoutRows([], () => 0, 0)

/** Tracks the visible part of a list and the measured heights of its rows. */
export class RowViewport extends StateHolder<RowViewportState> {
  readonly #heights = new Map<string, number>()
  readonly #rowObserver = new ResizeObserver((entries) => this.#handleResize(entries))
  #list: HTMLElement | undefined
  #layout = emptyLayout

  constructor() {
    // Until the list is rendered, assumes that it starts at the top of the screen.
    super({ from: 0, to: innerHeight, corrections: 0, focused: undefined })
  }

  heightOf(key: string): number | undefined {
    return this.#heights.get(key)
  }

  /** For the `ref` of a row. The row needs its key in `data-key`. */
  readonly observeRow = (row: HTMLElement | null) => {
    if (row) this.#rowObserver.observe(row)
    return () => {
      if (row) this.#rowObserver.unobserve(row)
    }
  }

  /** Tracks the visible part of the list. Returns a function that stops the tracking. */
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
    const handleFocusOut = ({ relatedTarget }: FocusEvent) => {
      // If the focus moves within the list, the rows around it must stay until it has arrived.
      if (!list.contains(relatedTarget as Node | null)) this.emit({ focused: undefined })
    }
    list.addEventListener('focusout', handleFocusOut, { signal })
    // Content above the list moves the list when it grows or shrinks.
    const sizeObserver = new ResizeObserver(update)
    for (const element of [scroller, ...scroller.children]) sizeObserver.observe(element)
    return () => {
      controller.abort()
      sizeObserver.disconnect()
    }
  }

  /** Called after the rows have been rendered. Scrolls so that the visible rows keep their position. */
  applyLayout(list: HTMLElement, layout: RowLayout): void {
    const { from, to } = this.state
    // After the list element has been replaced, there is no previous layout to compare with.
    const before = list === this.#list ? this.#layout : emptyLayout
    const shift = scrollCorrection(before, layout, { from, to })
    const height = `${layout.height}px`
    const scroller = shift ? findScrollParent(list) : null
    // Reads the scroll position before the height changes, because the browser may adjust it when the list
    // gets shorter.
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
    // Renders the list again only if it shows other rows, or if its top edge has appeared or disappeared.
    // `scrollCorrection` depends on whether the top edge is visible.
    if (first !== nowFirst || last !== nowLast || this.state.from > 0 !== visible.from > 0) this.emit(visible)
  }

  #handleResize(entries: readonly ResizeObserverEntry[]): void {
    let corrections = 0
    for (const { target, borderBoxSize } of entries) {
      const { dataset, offsetParent } = target as HTMLElement
      // Ignores rows of a hidden page, whose height is always 0.
      if (!offsetParent) continue
      const key = dataset.key!
      const height = borderBoxSize[0]!.blockSize
      this.#heights.set(key, height)
      if (height !== this.#layout.heights[this.#layout.keys.indexOf(key)]) corrections++
    }
    if (corrections) this.emit({ corrections: this.state.corrections + corrections })
  }
}
