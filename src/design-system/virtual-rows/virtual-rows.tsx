import { type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import { useStateOf } from '../../core/use-state-of'
import styles from './virtual-rows.module.css'
import { layoutRows, type RowLayout, visibleRows } from './row-layout'
import { RowViewport } from './row-viewport'

/** How much is drawn beyond what is seen, and how many rows that are at most. */
const overscanPx = 600
const maxOverscanRows = 4

interface VirtualRowsState {
  readonly viewport: RowViewport
  readonly layout: RowLayout
  /** The rows near the screen, and those around the one that has the focus. */
  readonly renderedIndexes: readonly number[]
  /** The last row that can be seen, counted from 0. */
  readonly lastVisible: number
}

/**
 * Finds out which of many rows are near the screen. A row that is still there under its key keeps its state, and what
 * is seen stays where it is while rows above it change. `heightOf` tells about how high a row is, until it is measured.
 */
export function useVirtualRows(
  keys: readonly string[],
  heightOf: (index: number) => number,
  gap = 0,
): VirtualRowsState {
  const [viewport] = useState(() => new RowViewport())
  const { from, to, focused } = useStateOf(viewport)
  const layout = layoutRows(keys, (key, index) => viewport.heightOf(key) ?? heightOf(index), gap)
  const [firstVisible, lastVisible] = visibleRows(layout, { from, to })
  const { tops, height } = layout
  const [first, last] = visibleRows(layout, {
    from: (tops[firstVisible] ?? 0) - overscanPx,
    to: (tops[lastVisible + 1] ?? height) + overscanPx,
  })
  const start = Math.max(first, firstVisible - maxOverscanRows)
  const end = Math.min(last, lastVisible + maxOverscanRows)
  // Who moves by keyboard stays on a row, and finds the next ones, however far the list is scrolled meanwhile.
  const focusedIndex = focused === undefined ? -1 : keys.indexOf(focused)
  const renderedIndexes = [...keys.keys()].filter(
    (row) => (row >= start && row <= end) || (focusedIndex >= 0 && Math.abs(row - focusedIndex) <= 1),
  )
  return { viewport, layout, renderedIndexes, lastVisible }
}

interface VirtualRowsProps {
  rows: VirtualRowsState
  /** More will come, nobody knows how many. */
  isOpenEnded?: boolean
  columns?: number
  gap?: number
  /** What lies in a row. */
  children: (index: number) => ReactNode
}

/** Draws only the rows near the screen, so that thousands scroll like ten. They scroll with what they lie in. */
export function VirtualRows({ rows, isOpenEnded, columns = 1, gap, children }: VirtualRowsProps) {
  const { viewport, layout } = rows
  const { keys, tops } = layout
  const list = useRef<HTMLUListElement>(null)
  useLayoutEffect(() => viewport.observeList(list.current!), [viewport])
  useLayoutEffect(() => viewport.applyLayout(list.current!, layout))

  return (
    <ul ref={list} className={styles.list}>
      {rows.renderedIndexes.map((index) => (
        <li
          key={keys[index]}
          ref={viewport.observeRow}
          data-key={keys[index]}
          aria-posinset={index + 1}
          aria-setsize={isOpenEnded ? -1 : keys.length}
          className={styles.row}
          style={{
            top: tops[index],
            gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))`,
            columnGap: gap,
          }}
        >
          {children(index)}
        </li>
      ))}
    </ul>
  )
}
