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
  /** Draws one item. Define it outside the view, or keep it with `useCallback`: another function draws all anew. */
  children: (item: Item, index: number) => ReactNode
  /** Instead of the list when it has nothing. */
  empty: ReactNode
  /** About how high an item is, until it is measured. */
  itemHeight: number
  columns?: number
  gap?: number
}

/** How much is loaded ahead of what is seen. */
const prefetchDistancePx = 1500

/** A server's list, of which more is loaded as it is scrolled. */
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
  // Who has scrolled on after a refresh failed learns at the end why no more comes.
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
