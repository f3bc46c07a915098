import type { Context } from '../../context'
import { badInput } from '../../graphql/errors'
import { writeLog } from '../app/log'
import { blockUser } from '../people/blocks'

/** Reasons for reporting a post or an idea, in all languages. `block_user` also blocks the author. */
export const reportReasons: Record<string, Record<string, string>> = {
  not_a_build: {
    en: 'Not a brick build',
    de: 'Nicht mit Steinen gebaut',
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

/** Tables for the reports of posts and ideas, each with its columns. */
const reportTables = {
  post: 'reports (user_id, post_id, reason, reported_at)',
  idea: 'design_reports (user_id, design_id, reason, reported_at)',
}

interface ReportedItem {
  readonly kind: keyof typeof reportTables
  readonly id: string
  readonly author: string
}

/**
 * Saves a report, unless the user has already reported the same post or idea. The reason `block_user` blocks
 * the author even if the report isn't saved again.
 */
export function addReport(context: Context, { kind, id, author }: ReportedItem, reason: string): void {
  if (!Object.hasOwn(reportReasons, reason)) throw badInput('This reason for a report is unknown')
  const { db, userId, limits, now } = context
  const received = now().toISOString()
  // Without the host, because the client can choose it and lead the operator to another site.
  const entry = { received, [kind]: `/${kind}s/${id}`, reason, userId }
  const sql = `insert or ignore into ${reportTables[kind]} values (?, ?, ?, ?)`
  db.transaction(() => {
    // The operator reads the log and decides whether to delete the post or idea.
    if (db.run(sql, userId, id, reason, received)) {
      limits.limitComplaints(context)
      writeLog(context, 'reports', [entry])
    }
    if (reason === 'block_user') blockUser(context, author)
  })
}
