import type { LanguageCode } from '../../language'
import type { Database } from '../../store/database'
import { keepOnePile } from '../scans/pile'
import { separate } from './blocks'
import { profile } from './profile'

interface Reference {
  readonly table: string
  readonly column: string
}

/** What makes no sense any more once two users are one, `?1`. */
const leftovers = [
  'delete from follows where follower_id = ?1 and followed_id = ?1',
  'delete from activities where user_id = ?1 and actor_id = ?1',
  'delete from blocks where user_id = ?1 and blocked_id = ?1',
  'delete from reports where user_id = ?1 and post_id in (select id from posts where author_id = ?1)',
]

/** Where both users have the same thing, the second one's gives way to one that says more. */
const lesser = [
  `delete from owned_sets where user_id = ?1 and exists (
     select 1 from owned_sets other where other.user_id = ?2 and other.set_num = owned_sets.set_num
       and other.count > owned_sets.count)`,
  `delete from building_progress where user_id = ?1 and exists (
     select 1 from building_progress other where other.user_id = ?2
       and other.idea_id = building_progress.idea_id and other.saved_at > building_progress.saved_at)`,
  `delete from solutions where user_id = ?1 and progress <> 'solved' and exists (
     select 1 from solutions other where other.user_id = ?2 and other.puzzle_id = solutions.puzzle_id
       and other.progress in ('solved', 'solving'))`,
]

/**
 * Moves all that one user has to another and deletes the first. Every table that refers to users takes part; where both
 * have the same thing, such as a like of one post, the second user's stays. Who was signed in as the first is the second
 * from now on: an answer that gets lost on its way costs nobody anything. Gives the number of the pocket that one of two
 * quick-play piles became, or null.
 */
export function mergeUsers(db: Database, from: string, to: string, language: LanguageCode): number | null {
  return db.transaction(() => {
    for (const sql of lesser) db.run(sql, to, from)
    for (const { table, column } of references(db))
      db.run(`update or ignore "${table}" set "${column}" = ? where "${column}" = ?`, to, from)
    db.run(
      "update or ignore activities set subject = ? where key = 'USER_FOLLOWING' and subject = ?",
      to,
      from,
    )
    for (const sql of leftovers) db.run(sql, to)
    separate(db, to)

    const old = profile(db, from)
    db.run('delete from users where id = ?', from)
    // Nobody gets rid of a bar by moving.
    db.run(
      'update users set picture = coalesce(picture, ?), is_barred = max(is_barred, ?) where id = ?',
      old.picture,
      old.is_barred,
      to,
    )
    if (old.has_own_name)
      db.run(
        'update users set username = ?, has_own_name = 1 where id = ? and not has_own_name',
        old.username,
        to,
      )
    return keepOnePile(db, to, language)
  })
}

function references(db: Database): Reference[] {
  return db.all<Reference>(
    `select tables.name as "table", keys."from" as "column"
     from sqlite_schema tables, pragma_foreign_key_list(tables.name) keys
     where tables.type = 'table' and keys."table" = 'users'`,
  )
}
