import type { Context } from '../../context'
import { badInput } from '../../graphql/errors'
import { writeLog } from '../app/log'

/** Why a photo or an idea can be reported. The last one hides all that its author shows. */
export const reasons: Record<string, Record<string, string>> = {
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

export function mustBeReason(reason: string): void {
  if (!Object.hasOwn(reasons, reason)) throw badInput('This is none of the reasons for a report')
}

/** For whoever runs the server: nobody else can look at it and take it away. */
export function tellOfReport(context: Context, kind: 'post' | 'idea', id: string, reason: string): void {
  const { origin, userId, now } = context
  const entry = { received: now().toISOString(), [kind]: `${origin}/${kind}s/${id}`, reason, userId }
  writeLog(context, 'reports', [entry])
}
