import { type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import { useStateOf } from '../../core/use-state-of'
import styles from './virtual-rows.module.css'
import { layoutRows, type RowLayout, visibleRows } from './row-layout'
import { RowViewport } from './row-viewport'

/** Rows up to this far above and below the visible area are rendered, too. */
const overscanPx = 600
/** Maximum number of rows that are rendered above the visible area, and also below it. */
const maxOverscanRows = 4

interface VirtualRowsState {
  readonly viewport: RowViewport
  readonly layout: RowLayout
  /** Rows near the visible area, and the focused row with its neighbours. */
  readonly renderedIndexes: readonly number[]
  /** Index of the last visible row. */
  readonly lastVisible: number
}

/**
 * Calculates which rows are near the screen. `keys`: identify the rows, so that the visible ones keep their
 * state and position when rows above them change. `heightOf`: estimated height of a row, used until it has
 * been measured.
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
  // Keeps the focused row and its neighbours, so that keyboard users can continue from there after scrolling.
  const focusedIndex = focused === undefined ? -1 : keys.indexOf(focused)
  const renderedIndexes = [...keys.keys()].filter(
    (row) => (row >= start && row <= end) || (focusedIndex >= 0 && Math.abs(row - focusedIndex) <= 1),
  )
  return { viewport, layout, renderedIndexes, lastVisible }
}

interface VirtualRowsProps {
  rows: VirtualRowsState
  /** Whether more rows will be loaded, so that their total number is unknown. */
  isOpenEnded?: boolean
  columns?: number
  gap?: number
  /** Renders the content of a row. */
  children: (index: number) => ReactNode
}

/**
 * Renders only the rows near the screen, so that lists with thousands of rows scroll smoothly. The list
 * scrolls with its nearest scrolling ancestor.
 */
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
