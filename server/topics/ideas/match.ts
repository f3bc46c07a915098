import { world, type Idea } from '../../bricks/world'
import type { Context } from '../../context'
import type { SnBDataSource } from '../../schema.generated'
import { sumByPartNumber, type PartAmount } from '../parts/part'
import { scansOfSource, type Stock } from '../parts/stock'
import { readBricks, type Brick } from '../scans/bricks'
import { scanIdBatches } from '../scans/scan'
import { ownedSets } from './sets'

/** Result of comparing an idea with the user's bricks. */
export interface IdeaMatch {
  readonly idea: Idea
  readonly source: SnBDataSource | null | undefined
  /** Number of needed bricks that the user has; at most the idea's `partCount`. */
  readonly count: number
}

/** Maximum number of spare bricks that are shown per part, so that users can choose between them. */
const maxSpareBricks = 2

const partsCache = new WeakMap<Idea, PartAmount[]>()

/** Returns the parts of an idea with one entry per part number, whatever its colours. */
export function partsOf(idea: Idea): PartAmount[] {
  let parts = partsCache.get(idea)
  if (!parts) {
    parts = sumByPartNumber(idea.parts)
    partsCache.set(idea, parts)
  }
  return parts
}

export function matchIdea(idea: Idea, stock: Stock, source: SnBDataSource | null | undefined): IdeaMatch {
  let count = 0
  if (stock.size)
    for (const { part, quantity = 0 } of partsOf(idea))
      count += Math.min(quantity, stock.get(part.number) ?? 0)
  return { idea, source, count }
}

interface OwnedBrick {
  readonly rowid: number
  readonly part_num: string
  readonly color_name: string
  readonly is_available: number
}

/** Returns the user's bricks that the idea needs, including removed ones, which the app shows as well. */
export async function matchingBricks(context: Context, { idea, source }: IdeaMatch): Promise<Brick[]> {
  if (!source) return []
  if (source === 'COLLECTION') return bricksOfSets(context, idea)
  const { db } = context
  const needed = JSON.stringify(partsOf(idea).map(({ part }) => part.number))
  const scans = scansOfSource(context, source)
  const owned: OwnedBrick[] = []
  for await (const ids of scanIdBatches(context, scans)) {
    const bricks = db.all<OwnedBrick>(
      `select scan_parts.rowid rowid, part_num, color_name, is_available
       from scans join scan_parts on scan_id = scans.id
       where scan_id in (select value from json_each(?)) and part_num in (select value from json_each(?))
       order by number, scans.id, score desc, position`,
      ids,
      needed,
    )
    for (const brick of bricks) owned.push(brick)
  }
  // Pockets may contain hundreds of matching bricks, so the app only shows some of them. For a single photo
  // it shows all, because users look for the next brick in that photo.
  const shown = source === 'POM' ? limitBricks(owned, idea) : owned
  // If a scan was deleted between two batches, the row ids of its bricks may now belong to another user's
  // bricks. The query therefore also checks the scans.
  return readBricks(
    db,
    'scan_parts.rowid in (select value from json_each(?)) and +scan_id in (select value from json_each(?))',
    JSON.stringify(shown.map(({ rowid }) => rowid)),
    JSON.stringify(scans.map(({ id }) => id)),
  )
}

/**
 * Limits the bricks of each part to the needed number and a few spare ones. Bricks in the idea's colours come
 * first.
 */
function limitBricks(owned: readonly OwnedBrick[], idea: Idea): OwnedBrick[] {
  const quantityByPart = new Map(partsOf(idea).map(({ part, quantity = 0 }) => [part.number, quantity]))
  const quantityByColour = new Map<string, number>()
  for (const { part, colour, quantity } of idea.parts) {
    const kind = `${part} ${world().colours.get(colour)?.family}`
    quantityByColour.set(kind, (quantityByColour.get(kind) ?? 0) + quantity)
  }
  const inNeededColours = takeFirstOfKind(
    owned,
    ({ part_num, color_name }) => `${part_num} ${color_name}`,
    (kind) => quantityByColour.get(kind) ?? 0,
  )
  return takeFirstOfKind(
    [...new Set([...inNeededColours, ...owned])],
    ({ part_num }) => part_num,
    (part) => quantityByPart.get(part)! + Math.min(quantityByPart.get(part)!, maxSpareBricks),
  )
}

/** Returns up to `maxOf(kind)` available bricks and up to `maxOf(kind)` removed bricks of each kind. */
function takeFirstOfKind(
  bricks: readonly OwnedBrick[],
  kindOf: (brick: OwnedBrick) => string,
  maxOf: (kind: string) => number,
): OwnedBrick[] {
  const counts = new Map<string, number>()
  return bricks.filter((brick) => {
    const kind = kindOf(brick)
    const key = `${kind} ${brick.is_available}`
    const count = (counts.get(key) ?? 0) + 1
    counts.set(key, count)
    return count <= maxOf(kind)
  })
}

/** Returns the needed bricks from the user's sets. Sets aren't photographed, so the bricks have no box. */
function bricksOfSets(context: Context, idea: Idea): Brick[] {
  const needed = new Map(partsOf(idea).map(({ part, quantity = 0 }) => [part.number, quantity]))
  const bricks: Brick[] = []
  for (const { idea: set, count } of ownedSets(context))
    for (const { part, colour, quantity } of set.parts) {
      const missing = needed.get(part) ?? 0
      const taken = Math.min(missing, quantity * count)
      needed.set(part, missing - taken)
      for (let brick = 0; brick < taken; brick++)
        bricks.push(brickOfSet(`${set.set?.number}/${bricks.length}`, part, colour))
    }
  return bricks
}

function brickOfSet(id: string, part: string, colourName: string): Brick {
  const colour = world().colours.get(colourName)
  return {
    part_id: id,
    part_num: part,
    score: 1,
    is_available: true,
    color_name: colour?.family,
    color: colour ? [...colour.rgb] : [],
    is_transparent: colour?.transparent ?? false,
    is_print: false,
    suggested_classes: [],
  }
}
