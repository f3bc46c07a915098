import { randomUUID } from 'node:crypto'
import type { Context } from '../../context'
import { endOfTime, readPage, type Page, type PageArguments } from '../../graphql/paging'
import type { PomActivityKey } from '../../schema.generated'
import { activityMessage } from './messages'
import { readProfile } from './profile'

/** Something that a user has done and of which another user is notified, such as a like. */
export interface Activity {
  readonly id: string
  readonly key: PomActivityKey
  readonly actor: string
  /** Id of the liked post or of the followed user. */
  readonly subject: string
  readonly happenedAt: string
  readonly isViewed: number
}

/** Notifies `user` of what the signed-in user has just done. */
export function notifyUser(context: Context, user: string, key: PomActivityKey, subject: string): void {
  const { db, userId, push, limits, now } = context
  if (user === userId) return
  limits.assertDiskSpace()
  db.run(
    'insert or replace into activities (id, user_id, actor_id, key, subject, happened_at) values (?, ?, ?, ?, ?, ?)',
    randomUUID(),
    user,
    userId,
    key,
    subject,
    now().toISOString(),
  )
  if (limits.mayNotify(user, `${userId} ${key} ${subject}`))
    push.send(user, activityMessage(key, { id: userId, username: readProfile(db, userId).username }, subject))
}

/** Called when the signed-in user takes a like back or stops following a user. */
export function removeActivity({ db, userId }: Context, key: PomActivityKey, subject: string): void {
  db.run('delete from activities where actor_id = ? and key = ? and subject = ?', userId, key, subject)
}

export function activityFeed({ db, userId }: Context, args: PageArguments): Page<Activity> {
  return readPage<Activity>(args, {
    name: `activities/${userId}`,
    count: () =>
      db.get<{ count: number }>('select count(*) count from activities where user_id = ?', userId)!.count,
    read: (after, limit) =>
      db.all<Activity>(
        `select id, key, actor_id actor, subject, happened_at happenedAt, is_viewed isViewed from activities
         where user_id = ? and (happened_at, id) < (?, ?)
         order by happened_at desc, id desc limit ?`,
        userId,
        after?.[0] ?? endOfTime,
        after?.[1] ?? '',
        limit,
      ),
    positionOf: ({ happenedAt, id }) => [happenedAt, id],
  })
}

export function countUnviewed({ db, userId }: Context): number {
  const sql = 'select count(*) count from activities where user_id = ? and not is_viewed'
  return db.get<{ count: number }>(sql, userId)!.count
}

export function markAllViewed({ db, userId }: Context): void {
  db.run('update activities set is_viewed = 1 where user_id = ? and not is_viewed', userId)
}
