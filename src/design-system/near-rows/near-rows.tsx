import { type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import { useStateOf } from '../../core/use-state-of'
import styles from './near-rows.module.css'
import { placeRows, type RowPlaces, rowsSeen } from './row-places'
import { RowSight } from './row-sight'

/** How much is drawn beyond what is seen, and how many rows that are at most. */
const spare = 600
const mostSpareRows = 4

interface LongRows {
  readonly sight: RowSight
  readonly places: RowPlaces
  /** The rows near the screen, and those around the one that has the focus. */
  readonly drawn: readonly number[]
  /** The last row that can be seen, counted from 0. */
  readonly lastSeen: number
}

/**
 * Finds out which of many rows are near the screen. A row that is still there under its key keeps its state, and what
 * is seen stays where it is while rows above it change. `heightOf` tells about how high a row is, until it is measured.
 */
export function useNearRows(keys: readonly string[], heightOf: (index: number) => number, gap = 0): LongRows {
  const [sight] = useState(() => new RowSight())
  const { from, to, focused } = useStateOf(sight)
  const places = placeRows(keys, (key, index) => sight.heightOf(key) ?? heightOf(index), gap)
  const [firstSeen, lastSeen] = rowsSeen(places, { from, to })
  const { tops, height } = places
  const [first, last] = rowsSeen(places, {
    from: (tops[firstSeen] ?? 0) - spare,
    to: (tops[lastSeen + 1] ?? height) + spare,
  })
  const start = Math.max(first, firstSeen - mostSpareRows)
  const end = Math.min(last, lastSeen + mostSpareRows)
  // Who moves by keyboard stays on a row, and finds the next ones, however far the list is scrolled meanwhile.
  const held = focused === undefined ? -1 : keys.indexOf(focused)
  const drawn = [...keys.keys()].filter(
    (row) => (row >= start && row <= end) || (held >= 0 && Math.abs(row - held) <= 1),
  )
  return { sight, places, drawn, lastSeen }
}

interface NearRowsProps {
  rows: LongRows
  /** More will come, nobody knows how many. */
  isOpenEnded?: boolean
  columns?: number
  gap?: number
  /** What lies in a row. */
  children: (index: number) => ReactNode
}

/** Draws only the rows near the screen, so that thousands scroll like ten. They scroll with what they lie in. */
export function NearRows({ rows, isOpenEnded, columns = 1, gap, children }: NearRowsProps) {
  const { sight, places } = rows
  const { keys, tops } = places
  const list = useRef<HTMLUListElement>(null)
  useLayoutEffect(() => sight.watchList(list.current!), [sight])
  useLayoutEffect(() => sight.placed(list.current!, places))

  return (
    <ul ref={list} className={styles.list}>
      {rows.drawn.map((index) => (
        <li
          key={keys[index]}
          ref={sight.watchRow}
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
