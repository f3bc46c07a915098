import { useEffect, useEffectEvent, type ReactNode } from 'react'
import { Entry } from '../near-rows/entry'
import { NearRows, useNearRows } from '../near-rows/near-rows'

interface LongListProps<Row> {
  rows: readonly Row[]
  keyOf: (row: Row) => string
  /** About how high a row is, until it is measured. */
  heightOf: (row: Row) => number
  /** Draws a row. Keep it with `useCallback`: another function draws all anew. */
  children: (row: Row, index: number) => ReactNode
  /** The last row that can be seen, counted from 0, whenever that changes. */
  onSeen?: (index: number) => void
}

/** Rows that are all there from the start. */
export function LongList<Row>({ rows, keyOf, heightOf, children, onSeen }: LongListProps<Row>) {
  const near = useNearRows(rows.map(keyOf), (index) => heightOf(rows[index]!))
  const seen = useEffectEvent((index: number) => onSeen?.(index))
  useEffect(() => seen(near.lastSeen), [near.lastSeen])
  return (
    <NearRows rows={near}>{(index) => <Entry item={rows[index]!} index={index} draw={children} />}</NearRows>
  )
}
