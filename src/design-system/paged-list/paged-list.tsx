import { useEffect, type ReactNode } from 'react'
import type { PagedListBloc } from '../../core/paged-list-bloc'
import { useStateOf } from '../../core/use-state-of'
import { ErrorState } from '../error-state/error-state'
import { Skeleton } from '../skeleton/skeleton'
import { Loader } from '../loader/loader'
import { MemoItem } from '../virtual-rows/memo-item'
import { VirtualRows, useVirtualRows } from '../virtual-rows/virtual-rows'

interface PagedListProps<Item> {
  list: PagedListBloc<Item>
  /**
   * Renders an item. Define it outside the component or wrap it in `useCallback`, because a new function
   * renders all items again.
   */
  children: (item: Item, index: number) => ReactNode
  /** Shown instead of the list when it has no items. */
  empty: ReactNode
  /** Estimated height of an item in pixels, used until it has been measured. */
  itemHeight: number
  columns?: number
  gap?: number
}

/** The next items are loaded when less than this remains below the visible ones. */
const prefetchDistancePx = 1500

/** List that loads more items from the server while the user scrolls. */
export function PagedList<Item>({
  list,
  children,
  empty,
  itemHeight,
  columns = 1,
  gap = 0,
}: PagedListProps<Item>) {
  const { items, status, page, hasNextPage } = useStateOf(list)
  const rows = useVirtualRows(
    items.filter((_, index) => index % columns === 0).map(list.idOf),
    () => itemHeight,
    gap,
  )
  const distanceToEndPx = (Math.ceil(items.length / columns) - 1 - rows.lastVisible) * itemHeight
  const canLoad = status === 'initial' || (status === 'success' && hasNextPage)

  useEffect(() => {
    if (canLoad && distanceToEndPx < prefetchDistancePx) void list.loadMore()
  }, [list, distanceToEndPx, canLoad])

  const retry = () => void list.retry()
  const errorState = status === 'error' && <ErrorState compact={items.length > 0} onRetry={retry} />
  // When refreshing fails, the error is shown above the list. It is repeated below the list for users who
  // have scrolled to the end.
  const showsErrorAtEnd =
    page === 'next' || (items.length > 0 && hasNextPage && distanceToEndPx < prefetchDistancePx)
  const isEmpty = items.length === 0 && status === 'success' && !hasNextPage

  return (
    <div aria-busy={status === 'loading'}>
      {page === 'first' && errorState}
      <div aria-live="polite">{isEmpty && empty}</div>
      {items.length === 0 && status !== 'error' && !isEmpty && (
        <Skeleton height={itemHeight} columns={columns} gap={gap} />
      )}
      {items.length > 0 && (
        <VirtualRows rows={rows} isOpenEnded={hasNextPage} columns={columns} gap={gap}>
          {(row) =>
            items
              .slice(row * columns, (row + 1) * columns)
              .map((item, column) => (
                <MemoItem
                  key={list.idOf(item)}
                  item={item}
                  index={row * columns + column}
                  render={children}
                />
              ))
          }
        </VirtualRows>
      )}
      {showsErrorAtEnd && errorState}
      {page === 'next' && status === 'loading' && <Loader placement="end" />}
    </div>
  )
}
