import type { Context } from '../../context'
import { notFound } from '../../graphql/errors'
import { responseTaskOf } from '../../graphql/response-size'
import type { Database } from '../../store/database'
import type { PhotoSize } from './bricks'

export interface ScanRow {
  readonly id: string
  readonly user_id: string
  /** Account of the phone that took the photo; null after the phone has signed out. */
  readonly account_id: string | null
  readonly kind: 'draft' | 'current' | 'pocket'
  readonly number: number
  readonly name: string
  readonly created_at: string
  /** Time at which the draft was saved as a scan. */
  readonly kept_at: string | null
  readonly photo: string
  readonly photo_width: number
  readonly photo_height: number
  readonly is_demo: number
  readonly verified_parts: number
  readonly total_parts: number
  readonly all_parts: number
  readonly export_id: string | null
}

/** Throws if the scan does not exist or belongs to another user. */
export function findOwnScan({ db, userId }: Context, id: string): ScanRow {
  const scan = db.get<ScanRow>('select * from scans where id = ? and user_id = ?', id, userId)
  if (!scan) throw notFound('This scan')
  return scan
}

/**
 * Maximum number of scans in a list. Users hardly collect more pockets, and a response could not hold many
 * more.
 */
const maxListedScans = 5000

export function scansOf({ db, userId }: Context, kind: ScanRow['kind']): ScanRow[] {
  return db.all<ScanRow>(
    'select * from scans where user_id = ? and kind = ? order by number desc, created_at desc limit ?',
    userId,
    kind,
    maxListedScans,
  )
}

/** Returns the latest photo of this phone that has not been saved as a scan. */
export function findLatestDraft({ db, userId, account }: Context): ScanRow | undefined {
  return db.get<ScanRow>(
    "select * from scans where user_id = ? and kind = 'draft' and account_id = ? order by rowid desc limit 1",
    userId,
    account,
  )
}

/** Number of bricks that are read at once, which takes about ten milliseconds. */
const maxBatchBricks = 2000
/**
 * Finding the bricks of a scan takes as long as reading this many bricks. A batch therefore counts each scan
 * as that many additional bricks.
 */
const bricksPerLookup = 10

/**
 * Yields the ids of a few scans at a time, sorted by number, as JSON for `scan_id in (select value from
 * json_each(?))`. Between two batches, the server handles other requests. Ends early if nobody will receive
 * the response.
 */
export async function* scanIdBatches(context: Context, scans: readonly ScanRow[]): AsyncGenerator<string> {
  const task = responseTaskOf(context)
  const sorted = scans.toSorted((a, b) => a.number - b.number || (a.id < b.id ? -1 : 1))
  for (let end = 0; end < sorted.length;) {
    while (task.isSliceOver) await task.nextSlice()
    if (task.isGivenUp) return
    const ids: string[] = []
    for (let bricks = 0; end < sorted.length; end++) {
      const { id, all_parts } = sorted[end]!
      bricks += all_parts + bricksPerLookup
      if (ids.length && bricks > maxBatchBricks) break
      ids.push(id)
    }
    yield JSON.stringify(ids)
  }
}

/** Updates the saved brick counts of a scan. Must be called after every change to its bricks. */
export function recountBricks(db: Database, scanId: string): void {
  db.run(
    `update scans set
       all_parts = (select count(*) from scan_parts where scan_id = scans.id),
       total_parts = (select count(*) from scan_parts where scan_id = scans.id and is_available = 1)
     where id = ?`,
    scanId,
  )
}

export function photoSizeOf({ photo_width: width, photo_height: height }: ScanRow): PhotoSize {
  return { width, height }
}

/** Returns the scan as the GraphQL type `POMScan`. */
export function toApiScan(scan: ScanRow) {
  return {
    scan_id: scan.id,
    scan_number: scan.number,
    scan_name: scan.name,
    scan_date: scan.created_at,
    export_id: scan.export_id,
    total_parts: scan.total_parts,
    total_parts_all: scan.all_parts,
    verified_part_count: Math.min(scan.verified_parts, scan.total_parts),
    media: scan.photo,
  }
}
