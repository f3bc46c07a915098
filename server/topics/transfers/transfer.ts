import { randomUUID } from 'node:crypto'
import type { Context } from '../../context'
import { badInput, notFound } from '../../graphql/errors'
import type { Database } from '../../store/database'
import type { ScanRow } from '../scans/scan'

/**
 * Number of accepted transfers that are saved per user. Without a limit, two users who keep exchanging a
 * pocket would fill the disk.
 */
const maxAcceptedTransfers = 20

interface Transfer {
  readonly id: string
  readonly preview_id: string
  readonly sender_id: string
  /** null until another user has accepted the pockets. */
  readonly receiver_id: string | null
}

export function offerScans(context: Context, scanIds: readonly (string | null)[]): Transfer {
  const { db, userId, now } = context
  const ids = [...new Set(scanIds)].filter((id) => id !== null)
  if (!ids.length) throw badInput('No scans are given')
  const idList = JSON.stringify(ids)
  const scans = db.all<Pick<ScanRow, 'kind' | 'export_id'>>(
    'select kind, export_id from scans where user_id = ? and id in (select value from json_each(?))',
    userId,
    idList,
  )
  if (scans.length < ids.length) throw notFound('One of the scans')
  for (const scan of scans) {
    if (scan.kind !== 'pocket') throw badInput('Only pockets can be offered to others')
    if (scan.export_id) throw badInput('One of the scans is already offered to another user')
  }
  const transfer = { id: randomUUID(), preview_id: randomUUID(), sender_id: userId, receiver_id: null }
  db.transaction(() => {
    db.run(
      'insert into transfers (id, preview_id, sender_id, offered_at) values (?, ?, ?, ?)',
      transfer.id,
      transfer.preview_id,
      userId,
      now().toISOString(),
    )
    // Updates all pockets in a single statement, because thousands of statements would block other requests.
    db.run('update scans set export_id = ? where id in (select value from json_each(?))', transfer.id, idList)
  })
  return transfer
}

/** Withdraws the offered pockets and returns their number. */
export function cancelTransfer({ db, userId }: Context, id: string): number {
  return db.transaction(() => {
    const cancelledCount = db.run(
      'update scans set export_id = null where export_id = ? and user_id = ?',
      id,
      userId,
    )
    db.run('delete from transfers where id = ? and sender_id = ? and receiver_id is null', id, userId)
    return cancelledCount
  })
}

/** Doesn't check the user, because only users who got the id from the sender can know it. */
export function findOfferedScans(db: Database, id: string): ScanRow[] {
  const scans = db.all<ScanRow>('select * from scans where export_id = ? order by number, id', id)
  if (!scans.length) throw notFound('This transfer')
  return scans
}

/**
 * Moves the offered pockets to the signed-in user. The app repeats the request if the response was lost, so
 * accepting again is no error.
 */
export function acceptTransfer({ db, userId }: Context, id: string): void {
  const transfer = db.get<Transfer>('select * from transfers where id = ?', id)
  if (transfer?.receiver_id === userId) return
  if (transfer?.receiver_id) throw badInput('These scans were accepted by another user')
  if (transfer?.sender_id === userId) throw badInput('These scans already belong to this user')
  findOfferedScans(db, id)
  db.transaction(() => {
    db.run('update scans set user_id = ?, export_id = null where export_id = ?', userId, id)
    // Gives this transfer the highest rowid, because the next statement deletes the transfers with the lowest
    // ones.
    db.run(
      'update transfers set receiver_id = ?, rowid = (select max(rowid) + 1 from transfers) where id = ?',
      userId,
      id,
    )
    db.run(
      `delete from transfers where rowid in (
         select rowid from transfers where receiver_id = ? order by rowid desc limit -1 offset ?)`,
      userId,
      maxAcceptedTransfers,
    )
  })
}

/**
 * Returns the id for the page `/offer/ID`, where others can view the pockets. Returns null unless the
 * signed-in user has offered them.
 */
export function findPreviewId({ db, userId }: Context, id: string): string | null {
  const found = db.get<Transfer>('select * from transfers where id = ? and sender_id = ?', id, userId)
  return found?.preview_id ?? null
}

export function findPreviewedScans(db: Database, previewId: string): ScanRow[] {
  return db.all<ScanRow>(
    `select scans.* from transfers join scans on export_id = transfers.id
     where preview_id = ? order by number, scans.id`,
    previewId,
  )
}
