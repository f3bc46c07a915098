import { memo, type ReactNode } from 'react'

interface EntryProps<Item> {
  item: Item
  index: number
  draw: (item: Item, index: number) => ReactNode
}

/** One of many in a list: drawn anew only when it is another one, or when all are to be drawn in another way. */
export const Entry = memo(({ item, index, draw }: EntryProps<unknown>) => draw(item, index)) as <Item>(
  props: EntryProps<Item>,
) => ReactNode
