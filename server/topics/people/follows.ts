import type { Context } from '../../context'
import { badInput, notFound } from '../../graphql/errors'
import { encodeCursor, endOfTime, readPage, type Page, type PageArguments } from '../../graphql/paging'
import type { Database } from '../../store/database'
import { removeActivity, notifyUser } from './activity'
import { findVisibleUser, hiddenUsersSql } from './blocks'
import { findUser } from './profile'

interface Follow {
  readonly user: string
  readonly followed_at: string
}

interface FollowEdge {
  readonly cursor: string
  readonly node: string
}

export function isFollowing(db: Database, follower: string, followed: string): boolean {
  return !!db.get('select 1 from follows where follower_id = ? and followed_id = ?', follower, followed)
}

/** Returns the id of the followed user, which differs from `id` after a merge. */
export function toggleFollow(context: Context, id: string): string {
  const { db, userId, now } = context
  const user = findVisibleUser(context, id, null)
  if (!user) throw notFound('This user')
  if (user === userId) throw badInput('Users can not follow themselves')
  db.transaction(() => {
    if (db.run('delete from follows where follower_id = ? and followed_id = ?', userId, user)) {
      removeActivity(context, 'USER_FOLLOWING', user)
      return
    }
    db.run(
      'insert into follows (follower_id, followed_id, followed_at) values (?, ?, ?)',
      userId,
      user,
      now().toISOString(),
    )
    notifyUser(context, user, 'USER_FOLLOWING', user)
  })
  return user
}

export function followings(context: Context, user: string, page: PageArguments): Page<FollowEdge> {
  return readFollows(context, 'followings', 'followed_id', 'follower_id', user, page)
}

export function followers(context: Context, user: string, page: PageArguments): Page<FollowEdge> {
  return readFollows(context, 'followers', 'follower_id', 'followed_id', user, page)
}

/** Returns the latest follows first. */
function readFollows(
  { db, userId }: Context,
  listName: string,
  listedColumn: 'follower_id' | 'followed_id',
  ownerColumn: 'follower_id' | 'followed_id',
  user: string,
  args: PageArguments,
): Page<FollowEdge> {
  const owner = findUser(db, user, null)
  const where = `${ownerColumn} = ?2 and ${listedColumn} not in (${hiddenUsersSql}) and ${ownerColumn} not in (${hiddenUsersSql})`
  const positionOf = (follow: Follow) => [follow.followed_at, follow.user]
  const page = readPage<Follow>(args, {
    name: `${listName}/${user}`,
    count: () =>
      db.get<{ count: number }>(`select count(*) count from follows where ${where}`, userId, owner)!.count,
    read: (after, limit) =>
      db.all<Follow>(
        `select ${listedColumn} user, followed_at from follows
         where ${where} and (followed_at, ${listedColumn}) < (?3, ?4)
         order by followed_at desc, ${listedColumn} desc limit ?5`,
        userId,
        owner,
        after?.[0] ?? endOfTime,
        after?.[1] ?? '',
        limit,
      ),
    positionOf,
  })
  return {
    ...page,
    edges: page.edges.map((follow) => ({
      cursor: encodeCursor(`${listName}/${user}`, positionOf(follow)),
      node: follow.user,
    })),
  }
}
