import { memo, type ReactNode } from 'react'

interface MemoItemProps<Item> {
  item: Item
  index: number
  render: (item: Item, index: number) => ReactNode
}

/** Item of a list that is rendered again only if the item, its index or the render function has changed. */
export const MemoItem = memo(({ item, index, render }: MemoItemProps<unknown>) => render(item, index)) as <
  Item,
>(
  props: MemoItemProps<Item>,
) => ReactNode
