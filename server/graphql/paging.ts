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

/** Writing a larger page would delay the responses to all other clients. */
const maxPageSize = 1000

/** Position in a sorted list: the sort keys of the last item that the client has received. */
type CursorPosition = readonly (string | number)[]

/**
 * Sorts after every ISO time. Lists that begin with the newest item use it as the position of their first
 * page.
 */
export const endOfTime = '~'

interface PagedList<Item> {
  /** Part of each cursor, so that a cursor is only valid for its own list. */
  readonly name: string
  readonly count: () => number
  /** Returns the items after a position; null starts at the beginning. */
  readonly read: (after: CursorPosition | null, limit: number) => Item[]
  readonly positionOf: (item: Item) => CursorPosition
}

/** Returns a page of a list that is read with SQL. Its cursor stays valid when items are added or removed. */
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

/**
 * Returns a page of a list that is completely in memory, such as the catalogue. Such a page has no maximum
 * size.
 */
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
    // A cursor that can't be decoded is rejected below, like the cursor of another list.
  }
  throw badInput('This cursor does not belong to this list')
}
