import { randomUUID } from 'node:crypto'
import type { Context } from '../../context'
import { notFound } from '../../graphql/errors'
import { readPage, type Page, type PageArguments } from '../../graphql/paging'
import { readBase64 } from '../../media/pictures'
import type { CraftReviewStatus } from '../../schema.generated'
import { findIdea } from '../ideas/find'
import { forget, tell } from '../people/activity'
import { mustBeAllowed } from '../people/profile'

/** A user's photo of something built. */
export interface Post {
  readonly id: string
  readonly author: string
  readonly ideaId: string
  readonly picture: string
  readonly postedAt: string
  readonly status: CraftReviewStatus
}

/** Who looks; "" stands for somebody who has not signed in. */
type Viewer = Pick<Context, 'db' | 'now' | 'userId'>

const columns = 'id, author_id author, idea_id ideaId, picture, posted_at postedAt, status'
const reviewTime = 60_000

/** ?1 is the signed-in user: nobody sees what waits for approval, what they reported, and whom they blocked. */
const visible = `(status = 'APPROVED' or status = 'PENDING' and author_id = ?1)
  and not exists (select 1 from reports where post_id = posts.id and user_id = ?1)
  and not exists (select 1 from blocks where blocked_id = author_id and user_id = ?1)`

export function mediaFeed(context: Context, args: PageArguments): Page<Post> {
  return readPosts(context, args, 'feed', visible)
}

export function postsOfIdea(context: Context, ideaId: string, args: PageArguments): Page<Post> {
  return readPosts(context, args, 'idea', `idea_id = ?2 and ${visible}`, ideaId)
}

/** All of one's own, whatever became of them. */
export function postsOfUser(context: Context, user: string, args: PageArguments): Page<Post> {
  if (user === context.userId) return readPosts(context, args, 'own', 'author_id = ?1')
  return readPosts(context, args, 'user', `author_id = ?2 and ${visible}`, user)
}

/** Newest first. */
function readPosts(
  context: Context,
  args: PageArguments,
  list: string,
  where: string,
  subject?: string,
): Page<Post> {
  approveWaiting(context)
  const { db, userId } = context
  const values = subject === undefined ? [userId] : [userId, subject]
  return readPage<Post>(args, {
    name: `posts/${list}/${subject ?? ''}`,
    count: () =>
      db.get<{ count: number }>(`select count(*) count from posts where ${where}`, ...values)!.count,
    read: (after, limit) =>
      db.all<Post>(
        `select ${columns} from posts where ${where} and (posted_at, id) < (?, ?)
         order by posted_at desc, id desc limit ?`,
        ...values,
        after?.[0] ?? '~',
        after?.[1] ?? '',
        limit,
      ),
    positionOf: ({ postedAt, id }) => [postedAt, id],
  })
}

export function findPost(context: Viewer, id: string): Post | undefined {
  approveWaiting(context)
  const { db, userId } = context
  return db.get<Post>(
    `select ${columns} from posts where id = ?2 and (author_id = ?1 or ${visible})`,
    userId,
    id,
  )
}

export function newestOwnPost(context: Context, ideaId: string): Post | undefined {
  approveWaiting(context)
  const { db, userId } = context
  return db.get<Post>(
    `select ${columns} from posts where author_id = ? and idea_id = ? order by posted_at desc limit 1`,
    userId,
    ideaId,
  )
}

export async function addPost(context: Context, ideaId: string, photo: string): Promise<Post> {
  const { db, userId, pictures, now } = context
  mustBeAllowed(context)
  findIdea(context, ideaId)
  const picture = await pictures.keepPhoto(readBase64(photo))
  const id = randomUUID()
  db.run(
    "insert into posts (id, author_id, idea_id, picture, posted_at, status) values (?, ?, ?, ?, ?, 'PENDING')",
    id,
    userId,
    ideaId,
    picture,
    now().toISOString(),
  )
  return findPost(context, id)!
}

/** Only one's own: false for any other. */
export async function deletePost({ db, userId, pictures }: Context, id: string): Promise<boolean> {
  const post = db.get<{ picture: string }>(
    'select picture from posts where id = ? and author_id = ?',
    id,
    userId,
  )
  if (!post) return false
  db.run('delete from posts where id = ?', id)
  await pictures.removePhoto(post.picture)
  return true
}

/** Answers whether the user likes the post now. */
export function toggleLike(context: Context, id: string): boolean {
  const { db, userId, now } = context
  const post = findPost(context, id)
  if (!post) throw notFound('This post')
  if (db.run('delete from likes where post_id = ? and user_id = ?', id, userId)) {
    forget(context, 'USER_CRAFT_LIKE', id)
    return false
  }
  db.run('insert into likes (post_id, user_id, liked_at) values (?, ?, ?)', id, userId, now().toISOString())
  tell(context, post.author, 'USER_CRAFT_LIKE', id)
  return true
}

/** There is nobody here to review photos: after a minute they are approved. */
function approveWaiting({ db, now }: Viewer): void {
  const latest = new Date(now().getTime() - reviewTime).toISOString()
  db.run("update posts set status = 'APPROVED' where status = 'PENDING' and posted_at <= ?", latest)
}
