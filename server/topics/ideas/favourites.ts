import type { Context } from '../../context'
import { findIdea } from './find'

export interface DatedIdea {
  readonly id: string
  /** When the user has saved or last built the idea. */
  readonly date: string
}

export function isFavourite({ db, userId }: Context, ideaId: string): boolean {
  return !!db.get('select 1 from favourites where user_id = ? and idea_id = ?', userId, ideaId)
}

/** Returns the ideas that the user has saved, newest first. */
export function favourites({ db, userId }: Context): DatedIdea[] {
  return db.all<DatedIdea>(
    'select idea_id id, added_at date from favourites where user_id = ? order by added_at desc, idea_id desc',
    userId,
  )
}

/** Returns whether the idea is a favourite now. */
export function toggleFavourite(context: Context, ideaId: string): boolean {
  const { db, userId, limits, now } = context
  const { id } = findIdea(context, ideaId)
  if (db.run('delete from favourites where user_id = ? and idea_id = ?', userId, id)) return false
  limits.assertMinimalDiskSpace()
  db.run(
    'insert into favourites (user_id, idea_id, added_at) values (?, ?, ?)',
    userId,
    id,
    now().toISOString(),
  )
  return true
}
