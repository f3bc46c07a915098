import { world } from '../../bricks/world'
import type { Context } from '../../context'
import { ownedSets } from '../ideas/sets'
import { readPieces, type Piece } from '../scans/pieces'
import { byNumber, type PartAmount } from './part'

/** What the user's pockets hold. Removed pieces count in `quantity` alone; the app can take them back. */
export function partsOfPockets({ db, userId }: Context): { known: PartAmount[]; unknown: Piece[] } {
  const rows = db.all<{ part_num: string; quantity: number; available: number }>(
    `select part_num, count(*) as quantity, sum(is_available) as available
     from scans join scan_parts on scan_id = scans.id
     where user_id = ? and kind = 'pocket' group by part_num having available > 0`,
    userId,
  )
  const amounts = new Map(rows.map((row) => [row.part_num, row]))
  const known = [...world().parts.values()].flatMap((part) => {
    const row = amounts.get(part.number)
    return row ? [{ part, quantity: row.quantity, userQuantity: row.available }] : []
  })
  const strange = rows.map((row) => row.part_num).filter((number) => !world().parts.has(number))
  const unknown = strange.flatMap((number) =>
    readPieces(db, "user_id = ? and kind = 'pocket' and is_available = 1 and part_num = ?", userId, number),
  )
  return { known, unknown }
}

/** What the user's sets hold, sorted as in the catalogue: by category. */
export function partsOfSets(context: Context): PartAmount[] {
  const all = ownedSets(context).flatMap(({ idea, count }) =>
    idea.parts.map((entry) => ({ ...entry, quantity: entry.quantity * count })),
  )
  const amounts = new Map(byNumber(all).map((amount) => [amount.part.number, amount]))
  return [...world().parts.values()].flatMap((part) => {
    const amount = amounts.get(part.number)
    return amount ? [{ ...amount, userQuantity: amount.quantity }] : []
  })
}
