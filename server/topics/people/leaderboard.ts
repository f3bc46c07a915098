import type { Context } from '../../context'
import { readPage, type PageArguments } from '../../graphql/paging'
import { hiddenUsersSql } from './blocks'

interface Entry {
  readonly rank: number
  readonly user: string
  readonly current_part_count: number
}

/** Number of entries above and below the signed-in user. */
const neighboursPerSide = 2

/**
 * SQL for the entries of the leaderboard: how many bricks each user has added to pockets in the month `?2`.
 * Leaves out users who are hidden from `?1`. Built-in users have no pockets, so they get `parts_a_day` bricks
 * for each day up to day `?3` of the month.
 */
const entriesSql = `select user_id user, parts from monthly_parts
    where month = ?2 and parts > 0 and user_id not in (${hiddenUsersSql})
  union all select id, parts_a_day * ?3 from users where parts_a_day > 0 and id not in (${hiddenUsersSql})`

export function leaderboard(context: Context, args: PageArguments) {
  const { db, now, userId } = context
  const parameters = [userId, now().toISOString().slice(0, 7), now().getUTCDate()]
  const count = (condition = '') =>
    db.get<{ count: number }>(`select count(*) count from (${entriesSql}) ${condition}`, ...parameters)!.count
  const read = (start: number, limit: number): Entry[] =>
    db
      .all<{ user: string; parts: number }>(
        `${entriesSql} order by parts desc, user limit ?4 offset ?5`,
        ...parameters,
        limit,
        start,
      )
      .map(({ user, parts }, index) => ({ rank: start + index + 1, user, current_part_count: parts }))
  const withTotal = (entry: Entry) => ({ ...entry, total_part_count: countAllBricks(context, entry.user) })

  const ownPartsSql = `(select parts from monthly_parts where month = ?2 and user_id = ?1)`
  const usersAbove = count(
    `where parts > coalesce(${ownPartsSql}, 0) or parts = ${ownPartsSql} and user < ?1`,
  )
  const start = Math.max(0, usersAbove - neighboursPerSide)
  const neighbors = read(start, usersAbove + neighboursPerSide + 1 - start)
  // Without any added bricks, the signed-in user is missing in `neighbors`. They come after all others.
  if (!neighbors.some(({ user }) => user === userId))
    neighbors.push({ rank: usersAbove + 1, user: userId, current_part_count: 0 })
  const page = readPage(args, {
    name: 'leaderboard',
    count,
    read: (after, limit) => read(after ? Number(after[0]) : 0, limit),
    positionOf: ({ rank }) => [rank],
  })
  return { ...page, edges: page.edges.map(withTotal), neighbors: neighbors.map(withTotal) }
}

/** Built-in users count as if they had joined 60 days before the server's first start. */
function countAllBricks({ db, now }: Context, user: string): number {
  return db.get<{ count: number }>(
    `select parts_a_day * cast(julianday(?) - julianday(created_at) + 60 as integer)
       + (select coalesce(sum(total_parts), 0) from scans where user_id = users.id and kind = 'pocket') count
     from users where id = ?`,
    now().toISOString(),
    user,
  )!.count
}
