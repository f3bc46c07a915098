import { availableParallelism } from 'node:os'
import { readCatalogue, type ColourFamily } from '../catalogue'
import type { Outline } from './find'
import type { Name, Suggestion } from './name'
import type { Pixels } from './photo'
import { Pool } from './pool'

export { UnreadablePhoto } from './photo'

/** In fractions of the upright photo. */
export interface Box {
  left: number
  top: number
  right: number
  bottom: number
}

/** A piece that was found in a photo. */
export interface FoundPiece {
  box: Box
  part: string
  score: number
  /** Up to five, the best first; the part is among them. */
  suggestions: Suggestion[]
  /** The colour's name in the catalogue. */
  colour: string
  rgb: [number, number, number]
  family: ColourFamily
  /** That there is a piece: 0 to 1. */
  sure: number
}

export interface Recogniser {
  recognise(photo: Buffer): Promise<FoundPiece[]>
  /** Names what is in the box. */
  recogniseBox(photo: Buffer, box: Box): Promise<FoundPiece>
  close(): Promise<void>
}

const worthAThread = 8 // pieces

/** Works in threads of its own, which start with the first photo. */
export function createRecogniser(options: { workers?: number } = {}): Recogniser {
  const workers = options.workers ?? Math.min(8, availableParallelism())
  const pool = new Pool(workers)
  const colours = new Map(readCatalogue().colours.map((colour) => [colour.name, colour]))

  async function recognise(photo: Buffer, box?: Box): Promise<FoundPiece[]> {
    const seen = await pool.run('find', { photo, box })
    const share = Math.max(worthAThread, Math.ceil(seen.pieces.length / workers))
    const groups: Outline[][] = []
    for (let i = 0; i < seen.pieces.length; i += share) groups.push(seen.pieces.slice(i, i + share))
    const named = await Promise.all(groups.map((pieces) => pool.run('name', { ...seen, pieces }, true)))
    return named.flat().map((name, i) => describe(seen.pieces[i]!, name, seen.pixels))
  }

  function describe(piece: Outline, { suggestions, colour }: Name, { width, height }: Pixels): FoundPiece {
    const { rgb, family } = colours.get(colour)!
    const { left, top, right, bottom } = piece
    const box = { left: left / width, top: top / height, right: right / width, bottom: bottom / height }
    return { box, ...suggestions[0], suggestions, colour, rgb: [...rgb], family, sure: piece.sure }
  }

  return {
    recognise: (photo) => recognise(photo),
    recogniseBox: async (photo, box) => (await recognise(photo, box))[0]!,
    close: () => pool.close(),
  }
}
