import type { Api } from '../../core/api/api'
import { type CatalogPart, toCatalogPart } from '../../core/models/catalog-part'
import { type ListPage, PagedListBloc, toListPage } from '../../core/paged-list-bloc'
import type { PickServices } from '../../core/services'
import { GetUserInventory } from './operations.generated'

/** A row of up to five parts, all of the same category. */
export interface InventoryRow {
  /** Names of the group and the category. Null unless this is the first row of its category. */
  readonly heading: readonly string[] | null
  readonly parts: readonly CatalogPart[]
}

export const partsPerRow = 5

/** Creates the list of all parts in the sets that the user owns. */
export function createInventoryList({
  api,
  events,
}: PickServices<'api' | 'events'>): PagedListBloc<InventoryRow> {
  /**
   * Last row of each loaded page, by the cursor of the next page. The first parts of the next page may
   * complete the row.
   */
  const unfinishedRows = new Map<string, InventoryRow>()
  const load = async (cursor: string): Promise<ListPage<InventoryRow>> => {
    const page = await fetchInventoryPage(api, cursor)
    const rows = toRows(page.items, unfinishedRows.get(cursor))
    if (page.hasNextPage) {
      const last = rows.pop()
      if (last) unfinishedRows.set(page.nextPageKey, last)
    }
    return { ...page, items: rows }
  }
  const list = new PagedListBloc({ load, idOf: ({ parts }) => parts[0]!.partNumber, events })
  list.onClose(events.on('PartsChanged', () => void list.refreshInPlace()))
  return list
}

async function fetchInventoryPage(api: Api, cursor: string): Promise<ListPage<CatalogPart>> {
  const { user_set_parts: parts } = await api.request(GetUserInventory, { cursor, limit: 127, width: 300 })
  return toListPage(parts, toCatalogPart)
}

function toRows(parts: readonly CatalogPart[], unfinishedRow?: InventoryRow): InventoryRow[] {
  const rows = unfinishedRow ? [unfinishedRow] : []
  for (const part of parts) {
    const row = rows.at(-1)
    const isSameCategory = row?.parts.at(-1)?.categoryName === part.categoryName
    if (row && isSameCategory && row.parts.length < partsPerRow)
      rows[rows.length - 1] = { ...row, parts: [...row.parts, part] }
    else rows.push({ heading: isSameCategory ? null : headingOf(part), parts: [part] })
  }
  return rows
}

function headingOf({ categoryGroup: group, categoryName: name }: CatalogPart): readonly string[] {
  return [...new Set([group, name])].filter(Boolean)
}
