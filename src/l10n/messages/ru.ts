import type { Messages } from './messages'
import { pluralFormsOf } from './plural'

const plural = pluralFormsOf('ru')

const bricks = (count: number) =>
  `${count} ${plural(count, { one: 'деталь', few: 'детали', many: 'деталей', other: 'детали' })}`

const puzzles = (count: number) =>
  `${count} ${plural(count, { one: 'пазл', few: 'пазла', many: 'пазлов', other: 'пазла' })}`

export { default as texts } from '../texts/ru.json'

export const messages: Messages = {
  pocketNumberLabel: ({ count }) => `Кармашек №${count}`,
  userBlockedNotice: ({ name }) => `@${name} заблокирован`,
  blockUserAction: ({ name }) => `Заблокировать @${name}`,
  newCollectibleInSet: ({ set }) => `В наборе «${set}» появилась новая фигурка!`,
  puzzlesCountLead: ({ count }) => `${puzzles(count)}, `,
  ideasCountTail: ({ count }) =>
    `${count} ${plural(count, { one: 'идея', few: 'идеи', many: 'идей', other: 'идеи' })}`,
  morePuzzlesToGo: ({ count }) => `${plural(count, { one: 'Остался', other: 'Осталось' })} ${puzzles(count)}`,
  reviewedOfTotal: ({ done, total }) => `${done}/${total} проверено`,
  bricksReviewedOfTotal: ({ done, total }) => `Проверено деталей: ${done}/${total}`,
  bricksReviewedPercent: ({ percent }) => `${percent}% деталей проверено`,
  pickedOfTotal: ({ done, total }) => `Взято ${done} из ${total}`,
  pickPieces: ({ count }) => `Возьми ${bricks(count)}`,
  totalCount: ({ count }) => `всего ${count}`,
  matchPercent: ({ percent }) => `${percent}% совпадения`,
  daysAgo: ({ count }) => `${count} дн. назад`,
  scansCount: ({ count }) =>
    `${count} ${plural(count, { one: 'скан', few: 'скана', many: 'сканов', other: 'скана' })}`,
  bricksCount: ({ count }) => bricks(count),
  partsCount: ({ count }) => bricks(count),
  partsCountPieces: ({ count }) => bricks(count),
  moreToReveal: ({ count }) => `можно открыть еще ${count}`,
  pocketsAndBricksCount: ({ pockets, bricks: count }) =>
    `${pockets} ${plural(pockets, { one: 'кармашек', few: 'кармашка', many: 'кармашков', other: 'кармашка' })}, ` +
    bricks(count),
}
