import type { Messages } from './messages'
import { createNumberFormatter, createPluralSelector } from './plural'

const number = createNumberFormatter('de')
const plural = createPluralSelector('de')

const bricks = (count: number) => `${count} ${plural(count, { one: 'Stein', other: 'Steine' })}`

const parts = (count: number) => `${count} ${plural(count, { one: 'Teil', other: 'Teile' })}`

export { default as texts } from '../texts/de.json'

export const messages: Messages = {
  pocketNumberLabel: ({ count }) => `Pocket Nr. ${count}`,
  pileInPocketNotice: ({ count }) => `Dein anderer Haufen liegt jetzt in Pocket Nr. ${count}`,
  userBlockedNotice: ({ name }) => `@${name} wurde blockiert`,
  blockUserAction: ({ name }) => `@${name} blockieren`,
  newCollectibleInSet: ({ set }) => `Es gibt ein neues Sammelobjekt im Album „${set}“!`,
  puzzlesCountLead: ({ count }) => `${count} Rätsel, `,
  ideasCountTail: ({ count }) => `${count} ${plural(count, { one: 'Idee', other: 'Ideen' })}`,
  morePuzzlesToGo: ({ count }) => `Noch ${count} Rätsel`,
  reviewedOfTotal: ({ done, total }) => `${done}/${total} geprüft`,
  bricksReviewedOfTotal: ({ done, total }) => `${done}/${total} Steine geprüft`,
  bricksReviewedPercent: ({ percent }) => `${percent}\u00a0% der Steine geprüft`,
  pickedOfTotal: ({ done, total }) => `${done} von ${total} genommen`,
  pickPieces: ({ count }) => `Nimm ${parts(count)}`,
  totalCount: ({ count }) => `${number(count)} insgesamt`,
  matchPercent: ({ percent }) => `passt zu ${percent}\u00a0%`,
  daysAgo: ({ count }) => `vor ${count} ${plural(count, { one: 'Tag', other: 'Tagen' })}`,
  scansCount: ({ count }) => `${count} ${plural(count, { one: 'Scan', other: 'Scans' })}`,
  bricksCount: ({ count }) => bricks(count),
  partsCount: ({ count }) => parts(count),
  moreToReveal: ({ count }) => `Noch ${count} zu enthüllen`,
  pocketsAndBricksCount: ({ pockets, bricks: count }) =>
    `${pockets} ${plural(pockets, { one: 'Pocket', other: 'Pockets' })}, ${bricks(count)}`,
  photosCount: ({ count }) => `${count} ${plural(count, { one: 'Foto', other: 'Fotos' })}`,
  resultsCount: ({ count }) => `${count} Treffer`,
  // An adjective before the noun is in lower case: "Platten, runde Platten".
  kindInGroup: ({ group, kind }) =>
    `${group}, ${kind.replace(/^\S+(?= \p{Lu})/u, (adjective) => adjective.toLowerCase())}`,
  followersCaption: () => 'Follower',
  followingsCaption: () => 'Gefolgt',
  partsScannedCaption: ({ count }) => plural(count, { one: 'Teil gescannt', other: 'Teile gescannt' }),
  bricksInPocketsCaption: ({ count }) =>
    plural(count, { one: 'Stein in Pockets', other: 'Steine in Pockets' }),
  bricksInSetsCaption: ({ count }) => plural(count, { one: 'Stein in Sets', other: 'Steine in Sets' }),
}
