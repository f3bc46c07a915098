import type { Context } from '../../context'
import { type LanguageCode, translate } from '../../language'
import type { Database } from '../../store/database'
import { maxScanNumber } from './validation'
import type { ScanRow } from './scan'

/**
 * Makes room for the scan `next`, because each user has only one quick-play scan. Returns the number of the
 * pocket into which the old scan was turned, or null if it was deleted.
 */
export function replaceQuickPlayScan(
  { db, account, language }: Context,
  old: ScanRow,
  next: ScanRow,
): number | null {
  // The user may still be building on the other phone, and must not lose their own scan by trying the demo.
  if (!old.is_demo && (next.is_demo || old.account_id !== account)) return moveToPocket(db, old, language)
  db.run('delete from scans where id = ?', old.id)
  return null
}

/**
 * Called after two users were merged. If both had a quick-play scan, only one of them stays: a scan of the
 * demo photo is deleted, otherwise the older scan becomes a pocket. Returns the number of this pocket, or
 * null if there is none.
 */
export function mergeQuickPlayScans(db: Database, userId: string, language: LanguageCode): number | null {
  const [, olderScan] = db.all<ScanRow>(
    "select * from scans where user_id = ? and kind = 'current' order by is_demo, rowid desc",
    userId,
  )
  if (!olderScan) return null
  if (!olderScan.is_demo) return moveToPocket(db, olderScan, language)
  db.run('delete from scans where id = ?', olderScan.id)
  return null
}

function moveToPocket(db: Database, { id, user_id }: ScanRow, language: LanguageCode): number {
  const number = nextPocketNumber(db, user_id)
  const name = translate('Quick Play', language)
  db.run("update scans set kind = 'pocket', number = ?, name = ? where id = ?", number, name, id)
  return number
}

/** Returns the highest pocket number plus one. Ignores the highest allowed number, which has no successor. */
export function nextPocketNumber(db: Database, userId: string): number {
  const highest = db.get<{ number: number | null }>(
    "select max(number) as number from scans where user_id = ? and kind = 'pocket' and number < ?",
    userId,
    maxScanNumber,
  )
  return (highest?.number ?? 0) + 1
}
