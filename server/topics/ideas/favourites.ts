import type { Context } from '../../context'
import { findIdea } from './find'

export function isFavourite({ db, userId }: Context, ideaId: string): boolean {
  return !!db.get('select 1 from favourites where user_id = ? and idea_id = ?', userId, ideaId)
}

/** The newest first. */
export function favouriteIds({ db, userId }: Context): string[] {
  const rows = db.all<{ idea_id: string }>(
    'select idea_id from favourites where user_id = ? order by added_at desc',
    userId,
  )
  return rows.map((row) => row.idea_id)
}

/** Answers whether the idea is a favourite now. */
export function toggleFavourite(context: Context, ideaId: string): boolean {
  const { db, userId, now } = context
  const { id } = findIdea(context, ideaId)
  if (db.run('delete from favourites where user_id = ? and idea_id = ?', userId, id)) return false
  db.run(
    'insert into favourites (user_id, idea_id, added_at) values (?, ?, ?)',
    userId,
    id,
    now().toISOString(),
  )
  return true
}
