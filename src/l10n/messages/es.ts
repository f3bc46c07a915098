import type { Messages } from './messages'
import { pluralFormsOf } from './plural'

const plural = pluralFormsOf('es')

const pieces = (count: number) => `${count} ${plural(count, { one: 'pieza', other: 'piezas' })}`

export { default as texts } from '../texts/es.json'

export const messages: Messages = {
  pocketNumberLabel: ({ count }) => `Pocket n.º ${count}`,
  userBlockedNotice: ({ name }) => `@${name} ha sido bloqueado`,
  blockUserAction: ({ name }) => `Bloquear a @${name}`,
  newCollectibleInSet: ({ set }) => `¡Hay un nuevo coleccionable en el conjunto ${set}!`,
  puzzlesCountLead: ({ count }) => `${count} ${plural(count, { one: 'puzle', other: 'puzles' })}, `,
  ideasCountTail: ({ count }) => `${count} ideas`,
  morePuzzlesToGo: ({ count }) =>
    `${count} ${plural(count, { one: 'puzle', other: 'puzles' })} más por resolver`,
  reviewedOfTotal: ({ done, total }) => `${done}/${total} revisadas`,
  bricksReviewedOfTotal: ({ done, total }) => `${done}/${total} piezas revisadas`,
  bricksReviewedPercent: ({ percent }) => `${percent}% de piezas revisadas`,
  pickedOfTotal: ({ done, total }) => `Recogidas ${done} de ${total}`,
  pickPieces: ({ count }) => `Recoger ${pieces(count)}`,
  totalCount: ({ count }) => `${count} en total`,
  matchPercent: ({ percent }) => `${percent}% de coincidencia`,
  daysAgo: ({ count }) => `hace ${count} d`,
  scansCount: ({ count }) => `${count} ${plural(count, { one: 'escaneo', other: 'escaneos' })}`,
  bricksCount: ({ count }) => `${count} ${plural(count, { one: 'ladrillo', other: 'ladrillos' })}`,
  partsCountPieces: ({ count }) => pieces(count),
  moreToReveal: ({ count }) => `${count} más por revelar`,
  pocketsAndBricksCount: ({ pockets, bricks }) =>
    `${pockets} ${plural(pockets, { one: 'pocket', other: 'pockets' })}, ${pieces(bricks)}`,
}
