import type { Messages } from './messages'
import { pluralFormsOf } from './plural'

const plural = pluralFormsOf('de')

const bricks = (count: number) => `${count} ${plural(count, { one: 'Stein', other: 'Steine' })}`

export { default as texts } from '../texts/de.json'

export const messages: Messages = {
  pocketNumberLabel: ({ count }) => `Pocket Nr. ${count}`,
  userBlockedNotice: ({ name }) => `@${name} wurde blockiert`,
  blockUserAction: ({ name }) => `@${name} blockieren`,
  newCollectibleInSet: ({ set }) => `Es gibt ein neues Sammelobjekt im ${set}-Set!`,
  puzzlesCountLead: ({ count }) => `${count} Rätsel, `,
  ideasCountTail: ({ count }) => `${count} ${plural(count, { one: 'Idee', other: 'Ideen' })}`,
  morePuzzlesToGo: ({ count }) => `${count} weitere Rätsel übrig`,
  reviewedOfTotal: ({ done, total }) => `${done}/${total} geprüft`,
  bricksReviewedOfTotal: ({ done, total }) => `${done}/${total} Steine geprüft`,
  bricksReviewedPercent: ({ percent }) => `${percent}% der Steine geprüft`,
  pickedOfTotal: ({ done, total }) => `${done} von ${total} genommen`,
  pickPieces: ({ count }) => `Nimm ${count} ${plural(count, { one: 'Teil', other: 'Teile' })}`,
  totalCount: ({ count }) => `${count} insgesamt`,
  matchPercent: ({ percent }) => `${percent}% Übereinstimmung`,
  daysAgo: ({ count }) => `vor ${count} Tg.`,
  scansCount: ({ count }) => `${count} ${plural(count, { one: 'Scan', other: 'Scans' })}`,
  bricksCount: ({ count }) => bricks(count),
  partsCountPieces: ({ count }) => bricks(count),
  moreToReveal: ({ count }) => `${count} weitere zu enthüllen`,
  pocketsAndBricksCount: ({ pockets, bricks: count }) =>
    `${pockets} ${plural(pockets, { one: 'Pocket', other: 'Pockets' })}, ${bricks(count)}`,
}
