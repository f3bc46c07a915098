import type { Context } from '../../context'
import { badInput, notFound } from '../../graphql/errors'
import type { Database } from '../../store/database'
import { findUser, readProfile } from './profile'

/** SQL for the users who are hidden from the user `?1`, because one of the two has blocked the other. */
export const hiddenUsersSql = `select blocked_id from blocks where user_id = ?1
  union all select user_id from blocks where blocked_id = ?1`

/** Finds a user like `findUser`, but returns null if the user is hidden from the signed-in user. */
export function findVisibleUser(
  { db, userId }: Context,
  id: string | null | undefined,
  username: string | null | undefined,
): string | null {
  const found = findUser(db, id, username)
  return found && db.get(`select 1 where ?2 in (${hiddenUsersSql})`, userId, found) ? null : found
}

/**
 * Returns the username if the signed-in user has blocked this user. The app then explains why the profile is
 * missing.
 */
export function findBlockedName(
  { db, userId }: Context,
  id: string | null | undefined,
  username: string | null | undefined,
): string | null {
  const found = findUser(db, id, username)
  const isBlocked =
    found && db.get('select 1 from blocks where user_id = ? and blocked_id = ?', userId, found)
  return isBlocked ? readProfile(db, found).username : null
}

/** Hides two users from each other. */
export function blockUser(context: Context, user: string): void {
  const { db, userId, limits, now } = context
  const blocked = findUser(db, user, null)
  if (!blocked) throw notFound('This user')
  if (blocked === userId) throw badInput('Users can not block themselves')
  db.transaction(() => {
    const isNew = db.run(
      'insert or ignore into blocks (user_id, blocked_id, blocked_at) values (?, ?, ?)',
      userId,
      blocked,
      now().toISOString(),
    )
    if (isNew) limits.limitComplaints(context)
    unlinkBlockedUsers(db, userId)
  })
}

/** Deletes the follows and notifications between a user and all users who are hidden from them. */
export function unlinkBlockedUsers(db: Database, user: string): void {
  for (const [table, userColumn, otherColumn] of [
    ['follows', 'follower_id', 'followed_id'],
    ['follows', 'followed_id', 'follower_id'],
    ['activities', 'user_id', 'actor_id'],
    ['activities', 'actor_id', 'user_id'],
  ])
    db.run(`delete from ${table} where ${userColumn} = ?1 and ${otherColumn} in (${hiddenUsersSql})`, user)
}
