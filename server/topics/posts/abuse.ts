import type { Context } from '../../context'
import { notFound } from '../../graphql/errors'
import { blockUser } from '../people/blocks'
import { findPost } from './post'
import { mustBeReason, tellOfReport } from './reports'

/** Asked again, because an answer was lost on its way, it changes nothing; who is blocked only then is blocked. */
export function reportPost(context: Context, postId: string, reason: string): void {
  const { db, userId, now } = context
  mustBeReason(reason)
  const reported = db.get<{ author: string }>(
    'select author_id author from posts join reports on post_id = id where user_id = ? and id = ?',
    userId,
    postId,
  )
  const post = reported ?? findPost(context, postId)
  if (!post || post.author === userId) throw notFound('This post')
  const isNew = db.run(
    'insert or ignore into reports (user_id, post_id, reason, reported_at) values (?, ?, ?, ?)',
    userId,
    postId,
    reason,
    now().toISOString(),
  )
  if (isNew) tellOfReport(context, 'post', postId, reason)
  if (reason === 'block_user') blockUser(context, post.author)
}
