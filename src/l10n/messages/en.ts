import type { Messages } from './messages'
import { createNumberFormatter, createPluralSelector } from './plural'

const number = createNumberFormatter('en')
const plural = createPluralSelector('en')

const bricks = (count: number) => `${count} ${plural(count, { one: 'brick', other: 'bricks' })}`

const parts = (count: number) => `${count} ${plural(count, { one: 'part', other: 'parts' })}`

export const messages: Messages = {
  pocketNumberLabel: ({ count }) => `Pocket #${count}`,
  pileInPocketNotice: ({ count }) => `Your other pile is safe in pocket #${count}`,
  userBlockedNotice: ({ name }) => `@${name} was blocked`,
  blockUserAction: ({ name }) => `Block @${name}`,
  newCollectibleInSet: ({ set }) => `There is a new collectible in\u00a0the ${set} set!`,
  puzzlesCountLead: ({ count }) => `${count} ${plural(count, { one: 'puzzle', other: 'puzzles' })}, `,
  ideasCountTail: ({ count }) => `${count} ${plural(count, { one: 'idea', other: 'ideas' })}`,
  morePuzzlesToGo: ({ count }) => `${count} more ${plural(count, { one: 'puzzle', other: 'puzzles' })} to go`,
  reviewedOfTotal: ({ done, total }) => `${done}/${total} reviewed`,
  bricksReviewedOfTotal: ({ done, total }) => `${done}/${total} bricks reviewed`,
  bricksReviewedPercent: ({ percent }) => `${percent}% of bricks reviewed`,
  pickedOfTotal: ({ done, total }) => `Picked ${done} of ${total}`,
  pickPieces: ({ count }) => `Pick ${count} ${plural(count, { one: 'piece', other: 'pieces' })}`,
  totalCount: ({ count }) => `${number(count)} in total`,
  matchPercent: ({ percent }) => `${percent}% match`,
  daysAgo: ({ count }) => `${count}d ago`,
  scansCount: ({ count }) => `${count} ${plural(count, { one: 'scan', other: 'scans' })}`,
  bricksCount: ({ count }) => bricks(count),
  partsCount: ({ count }) => parts(count),
  moreToReveal: ({ count }) => `${count} more to reveal`,
  pocketsAndBricksCount: ({ pockets, bricks: count }) =>
    `${pockets} ${plural(pockets, { one: 'pocket', other: 'pockets' })}, ${parts(count)}`,
  photosCount: ({ count }) => `${count} ${plural(count, { one: 'photo', other: 'photos' })}`,
  resultsCount: ({ count }) => `${count} ${plural(count, { one: 'result', other: 'results' })}`,
  kindInGroup: ({ group, kind }) => `${group}, ${kind}`,
  followersCaption: ({ count }) => plural(count, { one: 'Follower', other: 'Followers' }),
  followingsCaption: () => 'Following',
  partsScannedCaption: ({ count }) => plural(count, { one: 'part scanned', other: 'parts scanned' }),
  bricksInPocketsCaption: ({ count }) =>
    plural(count, { one: 'brick in pockets', other: 'bricks in pockets' }),
  bricksInSetsCaption: ({ count }) => plural(count, { one: 'brick in sets', other: 'bricks in sets' }),
}
