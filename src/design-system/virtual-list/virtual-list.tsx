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
  const virtualRows = useVirtualRows(rows.map(keyOf), (index) => heightOf(rows[index]!))
  const notifyLastVisible = useEffectEvent((index: number) => onLastVisibleChange?.(index))
  useEffect(() => notifyLastVisible(virtualRows.lastVisible), [virtualRows.lastVisible])
  return (
    <VirtualRows rows={virtualRows}>
      {(index) => <MemoItem item={rows[index]!} index={index} render={children} />}
    </VirtualRows>
  )
}
