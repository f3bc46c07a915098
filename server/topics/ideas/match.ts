import { world, type Idea } from '../../bricks/world'
import type { Context } from '../../context'
import type { SnBDataSource } from '../../schema.generated'
import { sumByPartNumber, type PartAmount } from '../parts/part'
import { scansOfSource, type Stock } from '../parts/stock'
import { readPieces, type Piece } from '../scans/pieces'
import { scanIdBatches } from '../scans/scan'
import { ownedSets } from './sets'

/** Result of comparing an idea with the user's parts. */
export interface IdeaMatch {
  readonly idea: Idea
  readonly source: SnBDataSource | null | undefined
  /** Number of needed pieces that the user has; at most the idea's `partCount`. */
  readonly count: number
}

/** Maximum number of spare pieces that are shown per part, so that users can choose between pieces. */
const maxSparePieces = 2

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

interface OwnedPiece {
  readonly rowid: number
  readonly part_num: string
  readonly color_name: string
  readonly is_available: number
}

/** Returns the user's pieces that the idea needs, including removed ones, which the app shows as well. */
export async function matchingPieces(context: Context, { idea, source }: IdeaMatch): Promise<Piece[]> {
  if (!source) return []
  if (source === 'COLLECTION') return piecesOfSets(context, idea)
  const { db } = context
  const needed = JSON.stringify(partsOf(idea).map(({ part }) => part.number))
  const scans = scansOfSource(context, source)
  const owned: OwnedPiece[] = []
  for await (const ids of scanIdBatches(context, scans)) {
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
  // Pockets may contain hundreds of matching pieces, so the app only shows some of them. For a single photo
  // it shows all, because users look for the next brick in that photo.
  const shown = source === 'POM' ? limitPieces(owned, idea) : owned
  // If a scan was deleted between two batches, the row ids of its pieces may now belong to another user's
  // pieces. The query therefore also checks the scans.
  return readPieces(
    db,
    'scan_parts.rowid in (select value from json_each(?)) and +scan_id in (select value from json_each(?))',
    JSON.stringify(shown.map(({ rowid }) => rowid)),
    JSON.stringify(scans.map(({ id }) => id)),
  )
}

/**
 * Limits the pieces of each part to the needed number and a few spare ones. Pieces in the idea's colours come
 * first.
 */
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

/** Returns up to `maxOf(kind)` available pieces and up to `maxOf(kind)` removed pieces of each kind. */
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

/** Returns the needed pieces from the user's sets. Sets aren't photographed, so the pieces have no box. */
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
