import type { Messages } from './messages'
import { createNumberFormatter, createPluralSelector } from './plural'

const number = createNumberFormatter('fr')
const plural = createPluralSelector('fr')

const bricks = (count: number) => `${count} ${plural(count, { one: 'brique', other: 'briques' })}`

const parts = (count: number) => `${count} ${plural(count, { one: 'pièce', other: 'pièces' })}`

export { default as texts } from '../texts/fr.json'

export const messages: Messages = {
  pocketNumberLabel: ({ count }) => `Pochette n°\u00a0${count}`,
  pileInPocketNotice: ({ count }) => `Ton autre tas est à l’abri dans la pochette n°\u00a0${count}`,
  userBlockedNotice: ({ name }) => `Tu as bloqué @${name}`,
  blockUserAction: ({ name }) => `Bloquer @${name}`,
  newCollectibleInSet: ({ set }) =>
    `Il y a un nouvel objet à collectionner dans l’album «\u00a0${set}\u00a0»\u202f!`,
  puzzlesCountLead: ({ count }) => `${count} ${plural(count, { one: 'énigme', other: 'énigmes' })}, `,
  ideasCountTail: ({ count }) => `${count} ${plural(count, { one: 'idée', other: 'idées' })}`,
  morePuzzlesToGo: ({ count }) =>
    `Encore ${count} ${plural(count, { one: 'énigme', other: 'énigmes' })} à résoudre`,
  reviewedOfTotal: ({ done, total }) => `${done}/${total} vérifiées`,
  bricksReviewedOfTotal: ({ done, total }) => `${done}/${total} briques vérifiées`,
  bricksReviewedPercent: ({ percent }) => `${percent}\u00a0% des briques vérifiées`,
  pickedOfTotal: ({ done, total }) => `Prises\u00a0: ${done} sur ${total}`,
  pickPieces: ({ count }) => `Prends ${parts(count)}`,
  totalCount: ({ count }) => `${number(count)} au total`,
  matchPercent: ({ percent }) => `${percent}\u00a0% des pièces`,
  daysAgo: ({ count }) => `il y a ${count}\u00a0j`,
  scansCount: ({ count }) => `${count} ${plural(count, { one: 'scan', other: 'scans' })}`,
  bricksCount: ({ count }) => bricks(count),
  partsCount: ({ count }) => parts(count),
  moreToReveal: ({ count }) => `${count} ${plural(count, { one: 'autre', other: 'autres' })} à révéler`,
  pocketsAndBricksCount: ({ pockets, bricks: count }) =>
    `${pockets} ${plural(pockets, { one: 'pochette', other: 'pochettes' })}, ${bricks(count)}`,
  photosCount: ({ count }) => `${count} ${plural(count, { one: 'photo', other: 'photos' })}`,
  resultsCount: ({ count }) => `${count} ${plural(count, { one: 'résultat', other: 'résultats' })}`,
  kindInGroup: ({ group, kind }) => `${group}, ${kind.toLowerCase()}`,
  followersCaption: ({ count }) => plural(count, { one: 'abonné', other: 'abonnés' }),
  followingsCaption: ({ count }) => plural(count, { one: 'abonnement', other: 'abonnements' }),
  partsScannedCaption: ({ count }) => plural(count, { one: 'brique scannée', other: 'briques scannées' }),
  bricksInPocketsCaption: ({ count }) =>
    plural(count, { one: 'brique en pochette', other: 'briques en pochette' }),
  bricksInSetsCaption: ({ count }) => plural(count, { one: 'brique en sets', other: 'briques en sets' }),
}
