import type { Idea } from '../../bricks/world'
import type { Context } from '../../context'
import { badInput } from '../../graphql/errors'
import { paginateArray, encodeCursor, type PageArguments } from '../../graphql/paging'
import { sumByPartNumber } from '../parts/part'
import type { DatedIdea } from './favourites'
import { findIdea } from './find'

/** Returns the page at which the user has left the instructions, counted from 0. */
export function currentPage({ db, userId }: Context, idea: Idea): number {
  const row = db.get<{ page: number }>(
    'select page from building_progress where user_id = ? and idea_id = ?',
    userId,
    idea.id,
  )
  return Math.min(row?.page ?? 0, Math.max(0, idea.pages.length - 1))
}

/**
 * Saves the page that the user has reached, unless a more recent one is saved already, for example from
 * another phone. `times`: given if the user left the page earlier; both times are from the phone's clock.
 */
export function saveCurrentPage(
  context: Context,
  ideaId: string,
  page: number,
  times?: { readonly leftAt: string; readonly sentAt?: string | null },
): void {
  const idea = findIdea(context, ideaId)
  if (page < 0 || page >= idea.pages.length) throw badInput('These instructions have no such page')
  const now = context.now().getTime()
  const clockOffsetMs = times?.sentAt ? now - Date.parse(times.sentAt) : 0
  const time = times ? Date.parse(times.leftAt) + clockOffsetMs : now
  if (Number.isNaN(time)) throw badInput('The time is invalid')
  const { db, userId, limits } = context
  if (!db.get('select 1 from building_progress where user_id = ? and idea_id = ?', userId, idea.id))
    limits.assertMinimalDiskSpace()
  db.run(
    `insert into building_progress (user_id, idea_id, page, saved_at) values (?, ?, ?, ?)
     on conflict do update set page = excluded.page, saved_at = excluded.saved_at
     where excluded.saved_at >= saved_at or saved_at > ?`,
    userId,
    idea.id,
    page,
    // Older apps don't send `sentAt`, so `time` may be in the future if the phone's clock is ahead. The last
    // condition above would then let even an older page replace this one.
    new Date(Math.min(time, now)).toISOString(),
    // If the server's clock was set back, the saved page may have a time in the future. This value lets the
    // new page replace it anyway.
    new Date(now).toISOString(),
  )
}

/** Returns the ideas that the user has built, the latest first. */
export function recentlyBuilt({ db, userId }: Context): DatedIdea[] {
  return db.all<DatedIdea>(
    'select idea_id id, saved_at date from building_progress where user_id = ? order by saved_at desc, idea_id desc',
    userId,
  )
}

export function readPages(idea: Idea, args: PageArguments) {
  const list = `pages of ${idea.id}`
  const { edges, ...page } = paginateArray(args, list, idea.pages)
  return {
    ...page,
    edges: edges.map(({ number, parts, picture }) => ({
      cursor: encodeCursor(list, [number + 1]),
      node: { page_number: number, parts: sumByPartNumber(parts), media: picture },
    })),
  }
}
