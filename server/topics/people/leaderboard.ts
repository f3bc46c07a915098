import type { Context } from '../../context'
import { pageOf, type PageArguments } from '../../graphql/paging'
import { hiddenUsers } from './blocks'

interface Entry {
  readonly rank: number
  readonly user: string
  readonly current_part_count: number
}

/** How many entries stand above and below the signed-in user. */
const around = 2

/** Ranks what came into pockets in this month. */
export function leaderboard(context: Context, args: PageArguments) {
  const { userId } = context
  const entries = rank(context)
  const found = entries.findIndex(({ user }) => user === userId)
  const own = found < 0 ? entries.length : found
  const all = found < 0 ? [...entries, { rank: own + 1, user: userId, current_part_count: 0 }] : entries
  const withTotal = (entry: Entry) => ({ ...entry, total_part_count: totalParts(context, entry.user) })
  const page = pageOf(args, 'leaderboard', entries)
  return {
    ...page,
    edges: page.edges.map(withTotal),
    neighbors: all.slice(Math.max(0, own - around), own + around + 1).map(withTotal),
  }
}

/** People of the brick world have no scans that could be counted: they add the same number every day. */
function rank({ db, now, userId }: Context): Entry[] {
  const month = now().toISOString().slice(0, 7)
  return db.all<Entry>(
    `select row_number() over (order by count desc, user) rank, user, count current_part_count from (
       select user_id user, sum(total_parts) count from scans where kind = 'pocket' and kept_at >= ?2 group by user_id
       union all
       select id, parts_a_day * ?3 from users where parts_a_day > 0
     ) where count > 0 and user not in (${hiddenUsers}) order by rank`,
    userId,
    month,
    now().getUTCDate(),
  )
}

function totalParts({ db, now }: Context, user: string): number {
  return db.get<{ count: number }>(
    `select parts_a_day * cast(julianday(?) - julianday(created_at) + 60 as integer)
       + (select coalesce(sum(total_parts), 0) from scans where user_id = users.id and kind = 'pocket') count
     from users where id = ?`,
    now().toISOString(),
    user,
  )!.count
}
