import { useVirtualizer } from '@tanstack/react-virtual'
import { memo, useEffect, useEffectEvent, useRef, type ReactNode } from 'react'
import { scrollerOf, useDistanceFromTop } from '../paged-list/scroller'
import styles from './long-list.module.css'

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

/** Rows that are all there from the start. Only those near the screen are in the page, so thousands scroll like ten. */
export function LongList<Row>({ rows, keyOf, heightOf, children, onSeen }: LongListProps<Row>) {
  const view = useRef<HTMLDivElement>(null)
  // Looking for it takes the browser long, and the list asks for it all the time.
  const scroller = useRef<HTMLElement>(null)
  const top = useDistanceFromTop(view)
  // oxlint-disable-next-line react/incompatible-library -- Nothing here is memoized by a compiler.
  const list = useVirtualizer({
    count: rows.length,
    getScrollElement: () => (view.current ? (scroller.current ??= scrollerOf(view.current)) : null),
    estimateSize: (index) => heightOf(rows[index]!),
    getItemKey: (index) => keyOf(rows[index]!),
    scrollMargin: top,
    overscan: 4,
    directDomUpdates: true,
    directDomUpdatesMode: 'position',
  })

  const seen = useEffectEvent((index: number) => onSeen?.(index))
  const last = list.range?.endIndex
  useEffect(() => {
    if (last !== undefined) seen(last)
  }, [last])

  return (
    <div ref={view}>
      <ul ref={list.containerRef} className={styles.list}>
        {list.getVirtualItems().map(({ key, index }) => (
          <li key={key} ref={list.measureElement} data-index={index} className={styles.row}>
            <Entry row={rows[index]!} index={index} draw={children} />
          </li>
        ))}
      </ul>
    </div>
  )
}

interface EntryProps<Row> {
  row: Row
  index: number
  draw: (row: Row, index: number) => ReactNode
}

const Entry = memo(({ row, index, draw }: EntryProps<unknown>) => draw(row, index)) as <Row>(
  props: EntryProps<Row>,
) => ReactNode
