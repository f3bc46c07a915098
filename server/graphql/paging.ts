import { badInput } from './errors'

export interface PageArguments {
  readonly first?: number | null
  readonly after?: string | null
}

export interface Page<Item> {
  readonly totalCount: number
  readonly pageInfo: { readonly endCursor: string | null; readonly hasNextPage: boolean }
  readonly edges: Item[]
}

/** Nobody reads more than this in one page, and while it is written everybody else waits. */
const maxPageSize = 1000

/** Where a page ended: the values by which the list is sorted, of its last item. */
export type CursorPosition = readonly (string | number)[]

export interface PagedList<Item> {
  /** Its cursors work for no other list. */
  readonly name: string
  readonly count: () => number
  /** The items that follow a position, null for the beginning. */
  readonly read: (after: CursorPosition | null, limit: number) => Item[]
  readonly positionOf: (item: Item) => CursorPosition
}

/** A page of a list that SQL reads. A position finds its place again when items came or went meanwhile. */
export function readPage<Item>(
  { first, after }: PageArguments,
  list: PagedList<Item>,
  maxSize = maxPageSize,
): Page<Item> {
  if (first != null && first < 0) throw badInput('The page size must not be negative')
  const size = Math.min(first ?? maxSize, maxSize)
  const startPosition = decodeCursor(after, list.name)
  const items = size ? list.read(startPosition, size + 1) : []
  const edges = items.slice(0, size)
  const lastItem = edges.at(-1)
  const totalCount = list.count()
  return {
    totalCount,
    pageInfo: {
      endCursor: lastItem === undefined ? null : encodeCursor(list.name, list.positionOf(lastItem)),
      hasNextPage: size ? items.length > size : totalCount > 0,
    },
    edges,
  }
}

/** A page of a list that is in memory as a whole, such as the catalogue: it may be asked for at once. */
export function paginateArray<Item>(args: PageArguments, name: string, items: readonly Item[]): Page<Item> {
  const list = {
    name,
    count: () => items.length,
    read: (after: CursorPosition | null, limit: number) => {
      const start = after ? Number(after[0]) : 0
      return items.slice(start, start + limit).map((item, index) => ({ item, end: start + index + 1 }))
    },
    positionOf: ({ end }: { readonly end: number }) => [end],
  }
  const page = readPage(args, list, items.length)
  return { ...page, edges: page.edges.map(({ item }) => item) }
}

export function encodeCursor(list: string, position: CursorPosition): string {
  return Buffer.from(JSON.stringify([list, ...position])).toString('base64url')
}

function decodeCursor(cursor: string | null | undefined, list: string): CursorPosition | null {
  if (!cursor || cursor === '0') return null
  try {
    const [name, ...position] = JSON.parse(Buffer.from(cursor, 'base64url').toString()) as unknown[]
    if (
      name === list &&
      position.length &&
      position.every((value) => ['string', 'number'].includes(typeof value))
    )
      return position as unknown as CursorPosition
  } catch {
    // Answered below, like any other cursor that this list did not give.
  }
  throw badInput('This cursor does not belong to this list')
}
