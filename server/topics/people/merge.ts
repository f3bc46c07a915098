import type { LanguageCode } from '../../language'
import type { Database } from '../../store/database'
import { mergeQuickPlayScans } from '../scans/quick-play'
import { unlinkBlockedUsers } from './blocks'
import { type Profile, readProfile } from './profile'

/**
 * SQL that deletes a row of the remaining user (`?1`) if the other user (`?2`) has a better one: more copies
 * of the same set, a newer page of the same instructions, or more progress with the same puzzle. `moveRows`
 * then moves the better row.
 */
const deleteSurpassedRows = [
  `delete from owned_sets where user_id = ?1 and exists (
     select 1 from owned_sets other where other.user_id = ?2 and other.set_num = owned_sets.set_num
       and other.count > owned_sets.count)`,
  `delete from building_progress where user_id = ?1 and exists (
     select 1 from building_progress other where other.user_id = ?2
       and other.idea_id = building_progress.idea_id and other.saved_at > building_progress.saved_at)`,
  `delete from solutions where user_id = ?1 and progress <> 'solved' and exists (
     select 1 from solutions other where other.user_id = ?2 and other.puzzle_id = solutions.puzzle_id
       and other.progress in ('solved', 'solving') and other.progress <> solutions.progress)`,
  `delete from solutions where user_id = ?1 and progress = 'solved' and photo is null and exists (
     select 1 from solutions other where other.user_id = ?2 and other.puzzle_id = solutions.puzzle_id
       and other.progress = 'solved' and other.photo is not null)`,
]

/**
 * SQL that runs once all rows belong to the remaining user (`?1`). If the two users followed or blocked each
 * other, for example, `?1` now follows or blocks themselves. This deletes such rows.
 */
const deleteSelfReferences = [
  'delete from follows where follower_id = ?1 and followed_id = ?1',
  'delete from activities where user_id = ?1 and actor_id = ?1',
  'delete from blocks where user_id = ?1 and blocked_id = ?1',
  'delete from reports where user_id = ?1 and post_id in (select id from posts where author_id = ?1)',
  'delete from design_reports where user_id = ?1 and design_id in (select id from designs where author_id = ?1)',
]

/**
 * Moves all data of the user `from` to the user `to`, and deletes `from`. Phones of `from` then belong to
 * `to`, so they can repeat the request if the response was lost. If both users had a quick-play scan, returns
 * the number of the pocket that the older one has become, otherwise null.
 */
export function mergeUsers(db: Database, from: string, to: string, language: LanguageCode): number | null {
  return db.transaction(() => {
    for (const sql of deleteSurpassedRows) db.run(sql, to, from)
    moveRows(db, from, to)
    for (const sql of deleteSelfReferences) db.run(sql, to)
    unlinkBlockedUsers(db, to)

    const deletedProfile = readProfile(db, from)
    // Also deletes the rows that `moveRows` has not moved, and frees the username for `completeProfile`.
    db.run('delete from users where id = ?', from)
    if (!deletedProfile.has_own_name)
      db.run('insert into old_names (name, user_id) values (?, ?)', deletedProfile.username, to)
    // Open pages and the browser's history still contain the deleted id. It can't be mistaken for a username,
    // because those never consist of digits only.
    db.run('insert into old_names (name, user_id) values (?, ?)', from, to)
    completeProfile(db, to, deletedProfile)
    return mergeQuickPlayScans(db, to, language)
  })
}

/**
 * Moves the rows of all tables that refer to users. If `to` already has an equal row, such as a like of the
 * same post, the row of `from` stays and is deleted with `from`. Leaves out `monthly_parts`, because triggers
 * update that table.
 */
function moveRows(db: Database, from: string, to: string): void {
  const references = db.all<{ table: string; column: string }>(
    `select tables.name as "table", keys."from" as "column"
     from sqlite_schema tables, pragma_foreign_key_list(tables.name) keys
     where tables.type = 'table' and keys."table" = 'users' and tables.name <> 'monthly_parts'`,
  )
  for (const { table, column } of references)
    db.run(`update or ignore "${table}" set "${column}" = ? where "${column}" = ?`, to, from)
  // The loop above misses `subject`, which is no foreign key because it may also be the id of a post.
  db.run("update or ignore activities set subject = ? where key = 'USER_FOLLOWING' and subject = ?", to, from)
  // Such a row is left if the same person followed both users.
  db.run("delete from activities where key = 'USER_FOLLOWING' and subject = ?", from)
}

/**
 * Fills gaps in the remaining user's profile from the deleted one. If one of the two users is barred, the
 * remaining user is barred.
 */
function completeProfile(db: Database, user: string, deletedProfile: Profile): void {
  db.run(
    'update users set picture = coalesce(picture, ?), is_barred = max(is_barred, ?) where id = ?',
    deletedProfile.picture,
    deletedProfile.is_barred,
    user,
  )
  if (deletedProfile.has_own_name)
    db.run(
      'update users set username = ?, has_own_name = 1 where id = ? and not has_own_name',
      deletedProfile.username,
      user,
    )
}
