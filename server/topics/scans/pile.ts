import type { Context } from '../../context'
import { type LanguageCode, translate } from '../../language'
import type { Database } from '../../store/database'
import { maxScanNumber } from './validation'
import type { ScanRow } from './scan'

/**
 * A user has one pile for quick play. This one gives way to a new scan, in a pocket when another phone has scanned it:
 * somebody may be building from it. Gives the number of that pocket, or null when the pile is gone.
 */
export function replacePile({ db, account, language }: Context, pile: ScanRow): number | null {
  if (pile.account_id !== account && !pile.is_demo) return moveToPocket(db, pile, language)
  db.run('delete from scans where id = ?', pile.id)
  return null
}

/**
 * Two users with a pile each have become one: the newest stays, the other becomes a pocket. Gives its number, or null
 * when nothing had to move. A demo pile is nobody's own.
 */
export function mergePiles(db: Database, userId: string, language: LanguageCode): number | null {
  const [, olderPile] = db.all<ScanRow>(
    "select * from scans where user_id = ? and kind = 'current' order by is_demo, rowid desc",
    userId,
  )
  if (!olderPile) return null
  if (!olderPile.is_demo) return moveToPocket(db, olderPile, language)
  db.run('delete from scans where id = ?', olderPile.id)
  return null
}

function moveToPocket(db: Database, { id, user_id }: ScanRow, language: LanguageCode): number {
  const number = nextPocketNumber(db, user_id)
  const name = translate('Quick Play', language)
  db.run("update scans set kind = 'pocket', number = ?, name = ? where id = ?", number, name, id)
  return number
}

/** Whatever number somebody has given to a pocket, and then the pocket to this user, there is a next one. */
export function nextPocketNumber(db: Database, userId: string): number {
  const highest = db.get<{ number: number | null }>(
    "select max(number) as number from scans where user_id = ? and kind = 'pocket' and number < ?",
    userId,
    maxScanNumber,
  )
  return (highest?.number ?? 0) + 1
}
