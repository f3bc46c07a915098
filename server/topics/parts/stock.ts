import type { Context } from '../../context'
import type { SnBDataSource } from '../../schema.generated'
import { ownedSets } from '../ideas/sets'

/** How many pieces there are of each part number. */
export type Stock = ReadonlyMap<string, number>

/** Which scans a source is made of. */
export const scanKinds = { DRAFT: 'draft', CURRENT: 'current', POM: 'pocket' } as const

/** What the user can build with. Without a source that is nothing. */
export function stockOf(context: Context, source: SnBDataSource | null | undefined): Stock {
  if (!source) return new Map()
  if (source === 'COLLECTION') return stockOfSets(context)
  const rows = context.db.all<{ part_num: string; quantity: number }>(
    `select part_num, count(*) as quantity from scans join scan_parts on scan_id = scans.id
     where user_id = ? and kind = ? and is_available = 1 group by part_num`,
    context.userId,
    scanKinds[source],
  )
  return new Map(rows.map(({ part_num, quantity }) => [part_num, quantity]))
}

/** When the newest photo of a source was taken; before all times if there is none. */
export function lastScanAt({ db, userId }: Context, source: SnBDataSource): string {
  if (source === 'COLLECTION') return ''
  const last = db.get<{ at: string | null }>(
    'select max(created_at) as at from scans where user_id = ? and kind = ?',
    userId,
    scanKinds[source],
  )
  return last?.at ?? ''
}

function stockOfSets(context: Context): Stock {
  const stock = new Map<string, number>()
  for (const { idea, count } of ownedSets(context))
    for (const { part, quantity } of idea.parts) stock.set(part, (stock.get(part) ?? 0) + quantity * count)
  return stock
}
