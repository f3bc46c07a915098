import type { Context } from '../../context'
import { badInput, notFound } from '../../graphql/errors'
import type { Database } from '../../store/database'
import type { PhotoSize } from './pieces'

export interface ScanRow {
  readonly id: string
  readonly user_id: string
  /** Of the phone that took the photo; null once it has signed out. */
  readonly account_id: string | null
  readonly kind: 'draft' | 'current' | 'pocket'
  readonly number: number
  readonly name: string
  readonly created_at: string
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

/** The scan, if it is the signed-in user's. To all others it does not exist. */
export function ownScan({ db, userId }: Context, id: string): ScanRow {
  const scan = db.get<ScanRow>('select * from scans where id = ? and user_id = ?', id, userId)
  if (!scan) throw notFound('This scan')
  return scan
}

export function scansOf({ db, userId }: Context, kind: ScanRow['kind']): ScanRow[] {
  return db.all<ScanRow>(
    'select * from scans where user_id = ? and kind = ? order by number desc, created_at desc',
    userId,
    kind,
  )
}

/** What this phone has photographed last and not kept yet. */
export function draftOf({ db, userId, account }: Context): ScanRow | undefined {
  return db.get<ScanRow>(
    "select * from scans where user_id = ? and kind = 'draft' and account_id = ? order by rowid desc limit 1",
    userId,
    account,
  )
}

/** Ten times what fills a cupboard. All that a user has is read at once for many an answer, while everybody else waits. */
const mostScans = 1000
const mostBricks = 50_000

/** To be called when a user has got more, within the transaction that then comes to nothing. */
export function mustHaveRoom(db: Database, userId: string): void {
  const { scans, bricks } = db.get<{ scans: number; bricks: number }>(
    'select count(*) scans, total(all_parts) bricks from scans where user_id = ?',
    userId,
  )!
  if (scans > mostScans || bricks > mostBricks) throw badInput('Nobody can keep so many bricks')
}

/** To be called after every change of a scan's parts. */
export function recountParts(db: Database, scanId: string): void {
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

/** As the API shows a scan. */
export function toScan(scan: ScanRow) {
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
