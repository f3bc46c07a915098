import type { Context } from '../../context'
import { badInput, notFound } from '../../graphql/errors'
import { writeLog } from '../app/log'
import { blockUser } from '../people/blocks'
import { findPost } from './post'

/** Why a post can be reported. The last one hides all that its author posts. */
export const reasons: Record<string, Record<string, string>> = {
  not_a_build: {
    en: 'Not a brick build',
    de: 'Kein Bau aus Steinen',
    es: 'No es una construcción de piezas',
    fr: 'Ce n’est pas une construction en briques',
    ru: 'Это не постройка из деталей',
    zh: '不是积木作品',
  },
  not_own_photo: {
    en: 'Somebody else’s photo',
    de: 'Das Foto gehört jemand anderem',
    es: 'La foto es de otra persona',
    fr: 'La photo est à quelqu’un d’autre',
    ru: 'Чужое фото',
    zh: '盗用他人的照片',
  },
  personal_data: {
    en: 'Shows people or private things',
    de: 'Zeigt Menschen oder Privates',
    es: 'Muestra personas o cosas privadas',
    fr: 'Montre des personnes ou des choses privées',
    ru: 'Видны люди или личные данные',
    zh: '暴露了他人或隐私',
  },
  offensive: {
    en: 'Hurtful, violent or sexual',
    de: 'Verletzend, brutal oder sexuell',
    es: 'Ofensiva, violenta o sexual',
    fr: 'Blessante, violente ou sexuelle',
    ru: 'Оскорбления, жестокость или секс',
    zh: '冒犯、暴力或色情内容',
  },
  advertising: {
    en: 'Advertising',
    de: 'Werbung',
    es: 'Publicidad',
    fr: 'Publicité',
    ru: 'Реклама',
    zh: '广告',
  },
  block_user: {
    en: 'Block this user',
    de: 'Konto blockieren',
    es: 'Bloquear a esta persona',
    fr: 'Bloquer cette personne',
    ru: 'Заблокировать автора',
    zh: '屏蔽此用户',
  },
}

/** Asked again, because an answer was lost on its way, it changes nothing; who is blocked only then is blocked. */
export function reportPost(context: Context, postId: string, reason: string): void {
  const { db, userId, now } = context
  if (!Object.hasOwn(reasons, reason)) throw badInput('This is none of the reasons for a report')
  const reported = db.get<{ author: string }>(
    'select author_id author from posts join reports on post_id = id where user_id = ? and id = ?',
    userId,
    postId,
  )
  const post = reported ?? findPost(context, postId)
  if (!post || post.author === userId) throw notFound('This post')
  const time = now().toISOString()
  const isNew = db.run(
    'insert or ignore into reports (user_id, post_id, reason, reported_at) values (?, ?, ?, ?)',
    userId,
    postId,
    reason,
    time,
  )
  // For whoever runs the server: nobody else can look at the photo and take it away.
  if (isNew)
    writeLog(context, 'reports', [
      { received: time, post: `${context.origin}/posts/${postId}`, reason, userId },
    ])
  if (reason === 'block_user') blockUser(context, post.author)
}
