import type { Messages } from './messages'
import { createNumberFormatter, createPluralSelector } from './plural'

const number = createNumberFormatter('ru')
const plural = createPluralSelector('ru')

const bricks = (count: number) =>
  `${count} ${plural(count, { one: 'деталь', few: 'детали', many: 'деталей', other: 'детали' })}`

const puzzles = (count: number) =>
  `${count} ${plural(count, { one: 'загадка', few: 'загадки', many: 'загадок', other: 'загадки' })}`

export { default as texts } from '../texts/ru.json'

export const messages: Messages = {
  pocketNumberLabel: ({ count }) => `Кармашек №${count}`,
  pileInPocketNotice: ({ count }) => `Другая кучка теперь в кармашке №${count}`,
  userBlockedNotice: ({ name }) => `@${name} заблокирован`,
  blockUserAction: ({ name }) => `Заблокировать @${name}`,
  newCollectibleInSet: ({ set }) => `В альбоме «${set}» появилась новая фигурка!`,
  puzzlesCountLead: ({ count }) => `${puzzles(count)}, `,
  ideasCountTail: ({ count }) =>
    `${count} ${plural(count, { one: 'идея', few: 'идеи', many: 'идей', other: 'идеи' })}`,
  morePuzzlesToGo: ({ count }) =>
    `${plural(count, { one: 'Осталась', other: 'Осталось' })} ${puzzles(count)}`,
  reviewedOfTotal: ({ done, total }) => `${done}/${total} проверено`,
  bricksReviewedOfTotal: ({ done, total }) => `Проверено деталей: ${done}/${total}`,
  bricksReviewedPercent: ({ percent }) => `${percent}% деталей проверено`,
  pickedOfTotal: ({ done, total }) => `Взято ${done} из ${total}`,
  pickPieces: ({ count }) => `Возьми ${bricks(count)}`,
  totalCount: ({ count }) => `Всего ${number(count)}`,
  matchPercent: ({ percent }) => `совпадение ${percent}%`,
  daysAgo: ({ count }) => `${count} дн. назад`,
  scansCount: ({ count }) =>
    `${count} ${plural(count, { one: 'скан', few: 'скана', many: 'сканов', other: 'скана' })}`,
  bricksCount: ({ count }) => bricks(count),
  partsCount: ({ count }) => bricks(count),
  moreToReveal: ({ count }) => `можно открыть еще ${count}`,
  pocketsAndBricksCount: ({ pockets, bricks: count }) =>
    `${pockets} ${plural(pockets, { one: 'кармашек', few: 'кармашка', many: 'кармашков', other: 'кармашка' })}, ` +
    bricks(count),
  photosCount: ({ count }) => `${count} фото`,
  resultsCount: ({ count }) =>
    `${count} ${plural(count, { one: 'результат', few: 'результата', many: 'результатов', other: 'результата' })}`,
  kindInGroup: ({ group, kind }) => `${group}, ${kind.toLowerCase()}`,
  followersCaption: ({ count }) =>
    plural(count, { one: 'подписчик', few: 'подписчика', many: 'подписчиков', other: 'подписчика' }),
  followingsCaption: ({ count }) =>
    plural(count, { one: 'подписка', few: 'подписки', many: 'подписок', other: 'подписки' }),
  partsScannedCaption: ({ count }) =>
    plural(count, {
      one: 'деталь найдена',
      few: 'детали найдены',
      many: 'деталей найдено',
      other: 'детали найдено',
    }),
  bricksInPocketsCaption: ({ count }) =>
    plural(count, {
      one: 'деталь в кармашках',
      few: 'детали в кармашках',
      many: 'деталей в кармашках',
      other: 'детали в кармашках',
    }),
  bricksInSetsCaption: ({ count }) =>
    plural(count, {
      one: 'деталь в наборах',
      few: 'детали в наборах',
      many: 'деталей в наборах',
      other: 'детали в наборах',
    }),
}
