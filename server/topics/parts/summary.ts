import { world } from '../../bricks/world'
import type { Context } from '../../context'
import { ownedSets } from '../ideas/sets'
import { readPieces, type Piece } from '../scans/pieces'
import { byNumber, type PartAmount } from './part'
import { pictureLike } from './pictures'
import { scanIdsIn } from './stock'

/**
 * What the user's pockets hold, in the colour that there is most of. Removed pieces count in `quantity` alone; the app
 * can take them back.
 */
export function partsOfPockets(context: Context): { known: PartAmount[]; unknown: Piece[] } {
  const { db } = context
  const pockets = scanIdsIn(context, 'POM')
  const rows = db.all<{
    part_num: string
    color_name: string
    color: string
    quantity: number
    available: number
  }>(
    `select part_num, color_name, color, count(*) as quantity, sum(is_available) as available
     from scan_parts where scan_id in (select value from json_each(?))
     group by part_num, color_name order by available desc`,
    pockets,
  )
  const amounts = new Map<string, typeof rows>()
  for (const row of rows) amounts.set(row.part_num, [...(amounts.get(row.part_num) ?? []), row])
  for (const [number, colours] of amounts) if (!colours[0]!.available) amounts.delete(number)
  const known = [...world().parts.values()].flatMap((part) => {
    const colours = amounts.get(part.number)
    const [most] = colours ?? []
    if (!colours || !most) return []
    return {
      part,
      quantity: sum(colours.map(({ quantity }) => quantity)),
      userQuantity: sum(colours.map(({ available }) => available)),
      picture: pictureLike(part, most.color_name, JSON.parse(most.color) as number[]),
    }
  })
  const strange = [...amounts.keys()].filter((number) => !world().parts.has(number))
  const places = new Map(strange.map((number, place) => [number, place]))
  // The plus has each piece looked at once: there may be thousands of names.
  const unknown = readPieces(
    db,
    `scan_id in (select value from json_each(?)) and is_available = 1
     and +part_num in (select value from json_each(?))`,
    pockets,
    JSON.stringify(strange),
  ).sort((one, other) => places.get(one.part_num!)! - places.get(other.part_num!)!)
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

export function sum(numbers: readonly number[]): number {
  return numbers.reduce((total, number) => total + number, 0)
}
