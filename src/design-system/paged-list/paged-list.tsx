import { useVirtualizer } from '@tanstack/react-virtual'
import { memo, useEffect, useRef, type ReactNode } from 'react'
import type { PagedListBloc } from '../../core/paging'
import { useStateOf } from '../../core/use-state-of'
import { ErrorState } from '../error-state/error-state'
import { Loader } from '../loader/loader'
import styles from './paged-list.module.css'
import { scrollerOf, useDistanceFromTop } from './scroller'

interface PagedListProps<Item> {
  list: PagedListBloc<Item>
  /** Draws one item. Define it outside the view, or keep it with `useCallback`: another function draws all anew. */
  children: (item: Item, index: number) => ReactNode
  /** Instead of the list when it has nothing. */
  empty: ReactNode
  /** About how high an item is, until it is measured. */
  itemHeight: number
  columns?: number
  gap?: number
  /** While the first page is on its way. */
  placeholder?: ReactNode
  /** What is said when the first page fails. */
  errorText?: string
}

/** How much is loaded ahead of what is seen. */
const ahead = 1500
/** How much is drawn beyond what is seen, and how many rows that are at most. */
const spare = 600
const mostSpareRows = 4

/** Only the items near the screen are in the page, so that thousands scroll like ten. It scrolls with what it lies in. */
export function PagedList<Item>({
  list,
  children,
  empty,
  itemHeight,
  columns = 1,
  gap = 0,
  placeholder = <Loader place="page" />,
  errorText,
}: PagedListProps<Item>) {
  const { items, status, page, hasNextPage } = useStateOf(list)
  const view = useRef<HTMLDivElement>(null)
  const scroller = useRef<HTMLElement>(null)
  const rowsCount = Math.ceil(items.length / columns)
  const top = useDistanceFromTop(view)
  // oxlint-disable-next-line react/incompatible-library -- Nothing here is memoized by a compiler.
  const rows = useVirtualizer({
    count: rowsCount,
    getScrollElement: () => view.current && (scroller.current ??= scrollerOf(view.current)),
    estimateSize: () => itemHeight,
    getItemKey: (row) => list.idOf(items[row * columns]!),
    scrollMargin: top,
    gap,
    overscan: Math.min(mostSpareRows, Math.ceil(spare / itemHeight)),
    directDomUpdates: true,
    directDomUpdatesMode: 'position',
  })
  const shown = rows.getVirtualItems()
  const below = (rowsCount - 1 - (shown.at(-1)?.index ?? -1)) * itemHeight

  useEffect(() => {
    if (below < ahead) void list.loadMore()
  }, [list, below, items, status])

  const retry = () => void list.retry()
  const failed = status === 'error' && (
    <ErrorState compact={items.length > 0} text={errorText} onRetry={retry} />
  )
  const isEmpty = items.length === 0 && status === 'success' && !hasNextPage

  return (
    <div ref={view} aria-busy={status === 'loading'}>
      {page === 'first' && failed}
      {items.length === 0 && status !== 'error' && (isEmpty ? empty : placeholder)}
      {items.length > 0 && (
        <ul ref={rows.containerRef} className={styles.list}>
          {shown.map((row) => (
            <li
              key={row.key}
              ref={rows.measureElement}
              data-index={row.index}
              aria-posinset={row.index + 1}
              aria-setsize={hasNextPage ? -1 : rowsCount}
              className={styles.row}
              style={{
                gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))`,
                columnGap: gap,
                // Where it is expected; rows that are measured before the list is there are placed by nobody else.
                top: row.start - top,
              }}
            >
              {items.slice(row.index * columns, (row.index + 1) * columns).map((item, column) => (
                <Entry
                  key={list.idOf(item)}
                  item={item}
                  index={row.index * columns + column}
                  draw={children}
                />
              ))}
            </li>
          ))}
        </ul>
      )}
      {page === 'next' && failed}
      {page === 'next' && status === 'loading' && <Loader place="end" />}
    </div>
  )
}

interface EntryProps<Item> {
  item: Item
  index: number
  draw: (item: Item, index: number) => ReactNode
}

const Entry = memo(({ item, index, draw }: EntryProps<unknown>) => draw(item, index)) as <Item>(
  props: EntryProps<Item>,
) => ReactNode
