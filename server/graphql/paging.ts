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

/** No client means more than this in one page. */
const mostItems = 10_000

/** Where a page ended: the values by which the list is sorted, of its last item. */
export type Position = readonly (string | number)[]

export interface PagedList<Item> {
  /** Its cursors work for no other list. */
  readonly name: string
  readonly count: () => number
  /** The items that follow a position, null for the beginning. */
  readonly read: (after: Position | null, limit: number) => Item[]
  readonly positionOf: (item: Item) => Position
}

/** A page of a list that SQL reads. A position finds its place again when items came or went meanwhile. */
export function readPage<Item>({ first, after }: PageArguments, list: PagedList<Item>): Page<Item> {
  const size = pageSize(first)
  const start = readCursor(after, list.name)
  const found = size ? list.read(start, size + 1) : []
  const edges = found.slice(0, size)
  const last = edges.at(-1)
  const totalCount = list.count()
  return {
    totalCount,
    pageInfo: {
      endCursor: last === undefined ? null : writeCursor(list.name, list.positionOf(last)),
      hasNextPage: size ? found.length > size : totalCount > 0,
    },
    edges,
  }
}

/** A page of a list that is in memory as a whole. */
export function pageOf<Item>(args: PageArguments, name: string, items: readonly Item[]): Page<Item> {
  const page = readPage(args, {
    name,
    count: () => items.length,
    read: (after, limit) => {
      const start = after ? Number(after[0]) : 0
      return items.slice(start, start + limit).map((item, index) => ({ item, end: start + index + 1 }))
    },
    positionOf: ({ end }) => [end],
  })
  return { ...page, edges: page.edges.map(({ item }) => item) }
}

function pageSize(first: number | null | undefined): number {
  if (first == null) return mostItems
  if (first < 0) throw badInput('A page can not have a negative size')
  return Math.min(first, mostItems)
}

export function writeCursor(list: string, position: Position): string {
  return Buffer.from(JSON.stringify([list, ...position])).toString('base64url')
}

function readCursor(cursor: string | null | undefined, list: string): Position | null {
  if (!cursor || cursor === '0') return null
  try {
    const [name, ...position] = JSON.parse(Buffer.from(cursor, 'base64url').toString()) as unknown[]
    if (
      name === list &&
      position.length &&
      position.every((value) => ['string', 'number'].includes(typeof value))
    )
      return position as unknown as Position
  } catch {
    // Answered below, like any other cursor that this list did not give.
  }
  throw badInput('This cursor does not belong to this list')
}
