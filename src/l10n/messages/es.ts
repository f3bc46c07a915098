import type { Messages } from './messages'
import { createNumberFormatter, createPluralSelector } from './plural'

const number = createNumberFormatter('es')
const plural = createPluralSelector('es')

const pieces = (count: number) => `${count} ${plural(count, { one: 'pieza', other: 'piezas' })}`

export { default as texts } from '../texts/es.json'

export const messages: Messages = {
  pocketNumberLabel: ({ count }) => `Pocket n.º ${count}`,
  pileInPocketNotice: ({ count }) => `Tu otro montón está a salvo en el pocket n.º ${count}`,
  userBlockedNotice: ({ name }) => `Has bloqueado a @${name}`,
  blockUserAction: ({ name }) => `Bloquear a @${name}`,
  newCollectibleInSet: ({ set }) => `¡Hay un nuevo coleccionable en el álbum «${set}»!`,
  puzzlesCountLead: ({ count }) => `${count} ${plural(count, { one: 'puzle', other: 'puzles' })}, `,
  ideasCountTail: ({ count }) => `${count} ${plural(count, { one: 'idea', other: 'ideas' })}`,
  morePuzzlesToGo: ({ count }) =>
    `${count} ${plural(count, { one: 'puzle', other: 'puzles' })} más por resolver`,
  reviewedOfTotal: ({ done, total }) => `${done}/${total} revisadas`,
  bricksReviewedOfTotal: ({ done, total }) => `${done}/${total} piezas revisadas`,
  bricksReviewedPercent: ({ percent }) => `${percent}\u00a0% de piezas revisadas`,
  pickedOfTotal: ({ done, total }) => `Recogidas ${done} de ${total}`,
  pickPieces: ({ count }) => `Recoge ${pieces(count)}`,
  totalCount: ({ count }) => `${number(count)} en total`,
  matchPercent: ({ percent }) => `${percent}\u00a0% de las piezas`,
  daysAgo: ({ count }) => `hace ${count} ${plural(count, { one: 'día', other: 'días' })}`,
  scansCount: ({ count }) => `${count} ${plural(count, { one: 'escaneo', other: 'escaneos' })}`,
  bricksCount: ({ count }) => pieces(count),
  partsCount: ({ count }) => pieces(count),
  moreToReveal: ({ count }) => `${count} más por revelar`,
  pocketsAndBricksCount: ({ pockets, bricks }) =>
    `${pockets} ${plural(pockets, { one: 'pocket', other: 'pockets' })}, ${pieces(bricks)}`,
  photosCount: ({ count }) => `${count} ${plural(count, { one: 'foto', other: 'fotos' })}`,
  resultsCount: ({ count }) => `${count} ${plural(count, { one: 'resultado', other: 'resultados' })}`,
  kindInGroup: ({ group, kind }) => `${group}, ${kind.toLowerCase()}`,
  followersCaption: ({ count }) => plural(count, { one: 'seguidor', other: 'seguidores' }),
  followingsCaption: ({ count }) => plural(count, { one: 'seguido', other: 'seguidos' }),
  partsScannedCaption: ({ count }) => plural(count, { one: 'pieza escaneada', other: 'piezas escaneadas' }),
  bricksInPocketsCaption: ({ count }) =>
    plural(count, { one: 'pieza en pockets', other: 'piezas en pockets' }),
  bricksInSetsCaption: ({ count }) => plural(count, { one: 'pieza en sets', other: 'piezas en sets' }),
}
