import { useEffect, useEffectEvent, type ReactNode } from 'react'
import { MemoItem } from '../virtual-rows/memo-item'
import { VirtualRows, useVirtualRows } from '../virtual-rows/virtual-rows'

interface VirtualListProps<Row> {
  rows: readonly Row[]
  keyOf: (row: Row) => string
  /** About how high a row is, until it is measured. */
  heightOf: (row: Row) => number
  /** Draws a row. Keep it with `useCallback`: another function draws all anew. */
  children: (row: Row, index: number) => ReactNode
  /** The last row that can be seen, counted from 0, whenever that changes. */
  onLastVisibleChange?: (index: number) => void
}

/** Rows that are all there from the start. */
export function VirtualList<Row>({
  rows,
  keyOf,
  heightOf,
  children,
  onLastVisibleChange,
}: VirtualListProps<Row>) {
  const near = useVirtualRows(rows.map(keyOf), (index) => heightOf(rows[index]!))
  const seen = useEffectEvent((index: number) => onLastVisibleChange?.(index))
  useEffect(() => seen(near.lastVisible), [near.lastVisible])
  return (
    <VirtualRows rows={near}>
      {(index) => <MemoItem item={rows[index]!} index={index} render={children} />}
    </VirtualRows>
  )
}
