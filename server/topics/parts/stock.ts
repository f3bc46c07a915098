import type { Context } from '../../context'
import type { SnBDataSource } from '../../schema.generated'
import { ownedSets } from '../ideas/sets'
import { findLatestDraft, scanIdBatches, scansOf, type ScanRow } from '../scans/scan'

/** Number of bricks by part number. */
export type Stock = ReadonlyMap<string, number>

/** Returns the scans of a source, without pockets that are offered to another user. */
export function scansOfSource(context: Context, source: SnBDataSource): readonly ScanRow[] {
  if (source === 'COLLECTION') return []
  if (source === 'CURRENT') return scansOf(context, 'current')
  if (source === 'POM') return scansOf(context, 'pocket').filter((scan) => !scan.export_id)
  const draft = findLatestDraft(context)
  return draft ? [draft] : []
}

/**
 * Counts the bricks in `source` that the user can build with. Returns an empty map if `source` is missing.
 */
export async function stockOf(context: Context, source: SnBDataSource | null | undefined): Promise<Stock> {
  if (!source) return new Map()
  if (source === 'COLLECTION') return stockOfSets(context)
  const stock = new Map<string, number>()
  for await (const ids of scanIdBatches(context, scansOfSource(context, source))) {
    const rows = context.db.all<{ part_num: string; quantity: number }>(
      `select part_num, count(*) as quantity from scan_parts
       where scan_id in (select value from json_each(?)) and is_available = 1 group by part_num`,
      ids,
    )
    for (const { part_num, quantity } of rows) stock.set(part_num, (stock.get(part_num) ?? 0) + quantity)
  }
  return stock
}

/** Returns the time of the latest scan in a source, or "" if there is none. */
export function lastScanAt(context: Context, source: SnBDataSource): string {
  return scansOfSource(context, source).reduce((last, { created_at: at }) => (at > last ? at : last), '')
}

function stockOfSets(context: Context): Stock {
  const stock = new Map<string, number>()
  for (const { idea, count } of ownedSets(context))
    for (const { part, quantity } of idea.parts) stock.set(part, (stock.get(part) ?? 0) + quantity * count)
  return stock
}
