import { world } from '../../bricks/world'
import type { Context } from '../../context'
import { notFound } from '../../graphql/errors'

export function isFavourite({ db, userId }: Context, ideaId: string): boolean {
  return !!db.get('select 1 from favourites where user_id = ? and idea_id = ?', userId, ideaId)
}

/** Answers whether the idea is a favourite now. */
export function toggleFavourite({ db, userId, now }: Context, ideaId: string): boolean {
  if (!world().ideas.has(ideaId)) throw notFound('This idea')
  if (db.run('delete from favourites where user_id = ? and idea_id = ?', userId, ideaId)) return false
  db.run(
    'insert into favourites (user_id, idea_id, added_at) values (?, ?, ?)',
    userId,
    ideaId,
    now().toISOString(),
  )
  return true
}
