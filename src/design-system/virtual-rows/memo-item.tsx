import { memo, type ReactNode } from 'react'

interface MemoItemProps<Item> {
  item: Item
  index: number
  render: (item: Item, index: number) => ReactNode
}

/** One of many in a list: drawn anew only when it is another one, or when all are to be drawn in another way. */
export const MemoItem = memo(({ item, index, render }: MemoItemProps<unknown>) => render(item, index)) as <
  Item,
>(
  props: MemoItemProps<Item>,
) => ReactNode
