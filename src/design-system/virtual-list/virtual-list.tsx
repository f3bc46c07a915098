import { useEffect, useEffectEvent, type ReactNode } from 'react'
import { MemoItem } from '../virtual-rows/memo-item'
import { VirtualRows, useVirtualRows } from '../virtual-rows/virtual-rows'

interface VirtualListProps<Row> {
  rows: readonly Row[]
  keyOf: (row: Row) => string
  /** Returns the estimated height of a row in pixels, used until it has been measured. */
  heightOf: (row: Row) => number
  /** Renders a row. Wrap it in `useCallback`, because a new function renders all rows again. */
  children: (row: Row, index: number) => ReactNode
  /** Called with the index of the last visible row whenever it changes. */
  onLastVisibleChange?: (index: number) => void
}

/**
 * List that renders only the rows near the screen. For lists that load more rows while scrolling, see
 * `PagedList`.
 */
export function VirtualList<Row>({
  rows,
  keyOf,
  heightOf,
  children,
  onLastVisibleChange,
}: VirtualListProps<Row>) {
  const virtualRows = useVirtualRows(rows.map(keyOf), (index) => heightOf(rows[index]!))
  const notifyLastVisible = useEffectEvent((index: number) => onLastVisibleChange?.(index))
  useEffect(() => {
    if (rows.length) notifyLastVisible(virtualRows.lastVisible)
  }, [virtualRows.lastVisible, rows.length])
  return (
    <VirtualRows rows={virtualRows}>
      {(index) => <MemoItem item={rows[index]!} index={index} render={children} />}
    </VirtualRows>
  )
}
