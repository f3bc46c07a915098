import { createHash, randomUUID } from 'node:crypto'
import type { Context } from '../../context'
import { notFound } from '../../graphql/errors'
import { endOfTime, readPage, type Page, type PageArguments } from '../../graphql/paging'
import { saveUserPhoto } from '../../media/user-photos'
import type { CraftReviewStatus } from '../../schema.generated'
import type { Viewer } from '../designs/design'
import { findIdea } from '../ideas/find'
import { removeActivity, notifyUser } from '../people/activity'
import { hiddenUsersSql } from '../people/blocks'
import { assertNotBarred } from '../people/profile'
import { savePostedIdea } from './idea'
import { addReport } from './reports'

/** A user's photo of something they have built. */
export interface Post {
  readonly id: string
  readonly author: string
  readonly ideaId: string
  readonly picture: string
  readonly postedAt: string
  readonly status: CraftReviewStatus
}

type PostViewer = Viewer & Pick<Context, 'now' | 'settings'>

/**
 * Parameters `?1` to `?3` of the SQL below: the user who views the posts, and the start and end of the period
 * whose posts are still under review. There are no reviewers, so posts count as approved after a while.
 */
const commonParameters = ({ now, settings, userId = '' }: PostViewer) =>
  [userId, new Date(now().getTime() - settings.reviewTimeMs).toISOString(), now().toISOString()] as const

/** After the server's clock was set back, posts may have a time in the future. They count as approved. */
const isUnderReviewSql = `status = 'PENDING' and posted_at > ?2 and posted_at <= ?3`

const postColumns = `id, author_id author, idea_id ideaId, picture, posted_at postedAt,
  iif(status = 'PENDING' and not (${isUnderReviewSql}), 'APPROVED', status) status`

/**
 * Posts that the user `?1` doesn't see. Only few are hidden, so excluding them is faster than checking all
 * posts.
 */
const hiddenPostsSql = `
  select id from posts where ${isUnderReviewSql} and author_id <> ?1
  union all select id from posts where status not in ('APPROVED', 'PENDING')
  union all select post_id from reports where user_id = ?1
  union all select id from posts where author_id in (${hiddenUsersSql})`

export function mediaFeed(context: Context, args: PageArguments): Page<Post> {
  return readPosts(context, args, {
    name: 'feed',
    where: `id not in (${hiddenPostsSql})`,
    countSql: `select (select count(*) from posts) - (select count(distinct id) from (${hiddenPostsSql})) count`,
  })
}

export function postsOfIdea(context: Context, ideaId: string, args: PageArguments): Page<Post> {
  const where = `idea_id = ?4 and id not in (${hiddenPostsSql})`
  return readPosts(context, args, { name: 'idea', where, parameter: ideaId })
}

/** Returns all own posts of the signed-in user, but only the visible ones of other users. */
export function postsOfUser(context: Context, user: string, args: PageArguments): Page<Post> {
  const isOwn = user === context.userId
  const where = isOwn ? 'author_id = ?4' : `author_id = ?4 and id not in (${hiddenPostsSql})`
  return readPosts(context, args, { name: isOwn ? 'own' : 'user', where, parameter: user })
}

interface PostList {
  readonly name: string
  readonly where: string
  /** Value of `?4` in `where`. */
  readonly parameter?: string
  /** SQL that counts the posts. Only set if there is a faster way than checking `where` for all posts. */
  readonly countSql?: string
}

/** Returns the newest posts first. */
function readPosts(context: Context, args: PageArguments, list: PostList): Page<Post> {
  const { db } = context
  const { name, where, parameter, countSql = `select count(*) count from posts where ${where}` } = list
  const values = [...commonParameters(context), ...(parameter === undefined ? [] : [parameter])]
  return readPage<Post>(args, {
    name: `posts/${name}/${parameter ?? ''}`,
    count: () => db.get<{ count: number }>(countSql, ...values)!.count,
    read: (after, limit) =>
      db.all<Post>(
        `select ${postColumns} from posts where ${where} and (posted_at, id) < (?, ?)
         order by posted_at desc, id desc limit ?`,
        ...values,
        after?.[0] ?? endOfTime,
        after?.[1] ?? '',
        limit,
      ),
    positionOf: ({ postedAt, id }) => [postedAt, id],
  })
}

export function findPost(context: PostViewer, id: string): Post | undefined {
  return context.db.get<Post>(
    `select ${postColumns} from posts where id = ?4 and (author_id = ?1 or id not in (${hiddenPostsSql}))`,
    ...commonParameters(context),
    id,
  )
}

export function newestOwnPost(
  context: Context,
  ideaId: string,
  photoHash: string | null = null,
): Post | undefined {
  return context.db.get<Post>(
    `select ${postColumns} from posts where author_id = ?1 and idea_id = ?4
       and (?5 is null or photo_hash = ?5) order by posted_at desc limit 1`,
    ...commonParameters(context),
    ideaId,
    photoHash,
  )
}

/** Posts a photo. If the app repeats the request after a lost response, the existing post is returned. */
export async function addPost(context: Context, ideaId: string, photo: Uint8Array): Promise<Post> {
  const { db, pictures, limits, now } = context
  assertNotBarred(context)
  const idea = findIdea(context, ideaId)
  const hash = createHash('sha256').update(photo).digest('base64url')
  const findExistingPost = () =>
    db.get<Post>(
      `select ${postColumns} from posts where author_id = ?1 and idea_id = ?4 and photo_hash = ?5`,
      ...commonParameters(context),
      ideaId,
      hash,
    )
  const existingPost = findExistingPost()
  if (existingPost) return existingPost
  limits.limitPosts(context)

  const picture = await saveUserPhoto(context, photo)
  const isNew = db.transaction(() => {
    savePostedIdea(db, idea)
    return db.run(
      `insert or ignore into posts (id, author_id, idea_id, picture, photo_hash, posted_at, status)
       values (?, ?, ?, ?, ?, ?, 'PENDING')`,
      randomUUID(),
      context.userId,
      ideaId,
      picture,
      hash,
      now().toISOString(),
    )
  })
  if (!isNew) await pictures.removePhoto(picture)
  return findExistingPost()!
}

/** Returns false if the user has no post with this id. */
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

/** Returns whether the user likes the post now. */
export function toggleLike(context: Context, id: string): boolean {
  const { db, userId, now } = context
  const post = findPost(context, id)
  if (!post) throw notFound('This post')
  return db.transaction(() => {
    if (db.run('delete from likes where post_id = ? and user_id = ?', id, userId)) {
      removeActivity(context, 'USER_CRAFT_LIKE', id)
      return false
    }
    db.run('insert into likes (post_id, user_id, liked_at) values (?, ?, ?)', id, userId, now().toISOString())
    notifyUser(context, post.author, 'USER_CRAFT_LIKE', id)
    return true
  })
}

/**
 * Reports a post and hides it from the signed-in user. The same user can report it again with the reason
 * `block_user`, which blocks the author.
 */
export function reportPost(context: Context, id: string, reason: string): void {
  const { db, userId } = context
  const reported = db.get<{ author: string }>(
    'select author_id author from posts join reports on post_id = id where user_id = ? and id = ?',
    userId,
    id,
  )
  const post = reported ?? findPost(context, id)
  if (!post || post.author === userId) throw notFound('This post')
  addReport(context, { kind: 'post', id, author: post.author }, reason)
}
