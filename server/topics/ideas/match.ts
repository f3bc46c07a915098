import { world, type Idea } from '../../bricks/world'
import type { Context } from '../../context'
import type { SnBDataSource } from '../../schema.generated'
import { sumByPartNumber, type PartAmount } from '../parts/part'
import { scansOfSource, type Stock } from '../parts/stock'
import { readPieces, type Piece } from '../scans/pieces'
import { scanIdBatches } from '../scans/scan'
import { ownedSets } from './sets'

/** The user's pieces that an idea needs. */
export interface IdeaMatch {
  readonly idea: Idea
  readonly source: SnBDataSource | null | undefined
  /** At most the idea's own number of parts. */
  readonly count: number
}

/** So many pieces of a part are shown beyond those that an idea needs, at most as many again. */
const maxSparePieces = 2

const partsCache = new WeakMap<Idea, PartAmount[]>()

/** One entry a part number; their quantities add up to the idea's number of parts. */
export function partsOf(idea: Idea): PartAmount[] {
  let parts = partsCache.get(idea)
  if (!parts) {
    parts = sumByPartNumber(idea.parts)
    partsCache.set(idea, parts)
  }
  return parts
}

export function match(idea: Idea, stock: Stock, source: SnBDataSource | null | undefined): IdeaMatch {
  let count = 0
  if (stock.size)
    for (const { part, quantity = 0 } of partsOf(idea))
      count += Math.min(quantity, stock.get(part.number) ?? 0)
  return { idea, source, count }
}

interface OwnedPiece {
  readonly rowid: number
  readonly part_num: string
  readonly color_name: string
  readonly is_available: number
}

/** One entry a piece. The app also shows those that the user removed. */
export async function matchingPieces(context: Context, { idea, source }: IdeaMatch): Promise<Piece[]> {
  if (!source) return []
  if (source === 'COLLECTION') return piecesOfSets(context, idea)
  const { db } = context
  const needed = JSON.stringify(partsOf(idea).map(({ part }) => part.number))
  const owned: OwnedPiece[] = []
  for await (const ids of scanIdBatches(context, scansOfSource(context, source))) {
    const pieces = db.all<OwnedPiece>(
      `select scan_parts.rowid rowid, part_num, color_name, is_available
       from scans join scan_parts on scan_id = scans.id
       where scan_id in (select value from json_each(?)) and part_num in (select value from json_each(?))
       order by number, scans.id, score desc, position`,
      ids,
      needed,
    )
    for (const piece of pieces) owned.push(piece)
  }
  // A pile lies in one photo, in which the user looks for the next brick: there all that fit are shown.
  const shown = source === 'POM' ? limitPieces(owned, idea) : owned
  const pieces = JSON.stringify(shown.map(({ rowid }) => rowid))
  return readPieces(db, 'scan_parts.rowid in (select value from json_each(?))', pieces)
}

/** Of a part that lies in every pocket, a few more than needed leave choice enough. The idea's colours come first, then what is surely it. */
function limitPieces(owned: readonly OwnedPiece[], idea: Idea): OwnedPiece[] {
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
    (part) => quantityByPart.get(part)! + Math.min(quantityByPart.get(part)!, maxSparePieces),
  )
}

/** So many of each kind, and as many that were removed. */
function takeFirstOfKind(
  pieces: readonly OwnedPiece[],
  kindOf: (piece: OwnedPiece) => string,
  maxOf: (kind: string) => number,
): OwnedPiece[] {
  const counts = new Map<string, number>()
  return pieces.filter((piece) => {
    const kind = kindOf(piece)
    const key = `${kind} ${piece.is_available}`
    const count = (counts.get(key) ?? 0) + 1
    counts.set(key, count)
    return count <= maxOf(kind)
  })
}

/** Sets were never photographed, so their pieces have no box. More than the idea needs are of no use. */
function piecesOfSets(context: Context, idea: Idea): Piece[] {
  const needed = new Map(partsOf(idea).map(({ part, quantity = 0 }) => [part.number, quantity]))
  const pieces: Piece[] = []
  for (const { idea: set, count } of ownedSets(context))
    for (const { part, colour, quantity } of set.parts) {
      const missing = needed.get(part) ?? 0
      const taken = Math.min(missing, quantity * count)
      needed.set(part, missing - taken)
      for (let piece = 0; piece < taken; piece++)
        pieces.push(pieceOfSet(`${set.set?.number}/${pieces.length}`, part, colour))
    }
  return pieces
}

function pieceOfSet(id: string, part: string, colourName: string): Piece {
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
