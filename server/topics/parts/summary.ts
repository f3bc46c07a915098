import { world } from '../../bricks/world'
import type { Context } from '../../context'
import { ownedSets } from '../ideas/sets'
import { readAllBricks, type Brick } from '../scans/bricks'
import { scanIdBatches, type ScanRow } from '../scans/scan'
import { sumByPartNumber, type PartAmount } from './part'
import { closestColourPicture } from './pictures'
import { scansOfSource } from './stock'

interface ColourRow {
  readonly part_num: string
  readonly color_name: string
  /** Red, green and blue as a JSON list. */
  readonly color: string
  readonly quantity: number
  readonly available: number
}

/**
 * Returns the parts in the user's pockets, with pictures in their most frequent colour. `quantity` includes
 * bricks that the user has removed, which the app can restore; `userQuantity` doesn't.
 */
export async function partsOfPockets(context: Context): Promise<{ known: PartAmount[]; unknown: Brick[] }> {
  const { db } = context
  const pockets = scansOfSource(context, 'POM')
  const coloursByPart = new Map<string, Map<string, ColourRow>>()
  for await (const ids of scanIdBatches(context, pockets)) {
    const rows = db.all<ColourRow>(
      `select part_num, color_name, color, count(*) as quantity, sum(is_available) as available
       from scan_parts where scan_id in (select value from json_each(?))
         and +part_num in (select value from json_each(?))
       group by part_num, color_name`,
      ids,
      cataloguePartNumbers(),
    )
    for (const row of rows) {
      const colours = coloursByPart.get(row.part_num) ?? new Map<string, ColourRow>()
      const { quantity = 0, available = 0, color = row.color } = colours.get(row.color_name) ?? {}
      const total = { quantity: quantity + row.quantity, available: available + row.available }
      coloursByPart.set(row.part_num, colours.set(row.color_name, { ...row, ...total, color }))
    }
  }
  const known = [...world().parts.values()].flatMap((part) => {
    const colours = [...(coloursByPart.get(part.number)?.values() ?? [])]
    const userQuantity = sum(colours.map(({ available }) => available))
    if (!userQuantity) return []
    const mostFrequent = colours.reduce((one, other) => (other.available > one.available ? other : one))
    const picture = closestColourPicture(
      part,
      mostFrequent.color_name,
      JSON.parse(mostFrequent.color) as number[],
    )
    return { part, quantity: sum(colours.map(({ quantity }) => quantity)), userQuantity, picture }
  })
  return { known, unknown: await readUnknownBricks(context, pockets) }
}

/** Returns the bricks whose part number isn't in the catalogue, beginning with the most frequent number. */
async function readUnknownBricks(context: Context, pockets: readonly ScanRow[]): Promise<Brick[]> {
  const bricks = await readAllBricks(
    context,
    pockets,
    'is_available = 1 and +part_num not in (select value from json_each(?))',
    cataloguePartNumbers(),
  )
  const groups = new Map<string, Brick[]>()
  for (const brick of bricks) {
    const group = groups.get(brick.part_num!)
    if (group) group.push(brick)
    else groups.set(brick.part_num!, [brick])
  }
  return [...groups.values()].sort((one, other) => other.length - one.length).flat()
}

/**
 * Returns the part numbers as JSON for `+part_num in (select value from json_each(?))`. The plus makes SQLite
 * check each brick once, instead of searching the index for each number.
 */
function cataloguePartNumbers(): string {
  return JSON.stringify([...world().parts.keys()])
}

/** Returns the parts of the user's sets, sorted by category like the catalogue. */
export function partsOfSets(context: Context): PartAmount[] {
  const all = ownedSets(context).flatMap(({ idea, count }) =>
    idea.parts.map((entry) => ({ ...entry, quantity: entry.quantity * count })),
  )
  const amounts = new Map(sumByPartNumber(all).map((amount) => [amount.part.number, amount]))
  return [...world().parts.values()].flatMap((part) => {
    const amount = amounts.get(part.number)
    return amount ? [{ ...amount, userQuantity: amount.quantity }] : []
  })
}

export function sum(numbers: readonly number[]): number {
  return numbers.reduce((total, number) => total + number, 0)
}
