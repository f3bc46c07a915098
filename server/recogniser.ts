import type { ColourFamily } from './bricks/world'

/** In fractions of the upright photo. */
export interface Box {
  readonly left: number
  readonly top: number
  readonly right: number
  readonly bottom: number
}

/** One piece that was found in a photo. */
export interface FoundPiece {
  readonly box: Box
  readonly part: string
  /** 0 to 1: how sure the part number is. */
  readonly score: number
  /** Other part numbers that it may be, the likeliest first. */
  readonly suggestions: readonly string[]
  readonly colour: readonly [number, number, number]
  readonly family: ColourFamily
  readonly transparent: boolean
}

export interface Recogniser {
  recognise(photo: Uint8Array): Promise<FoundPiece[]>
  /** Names what is in the box. */
  recogniseBox(photo: Uint8Array, box: Box): Promise<FoundPiece>
  close(): Promise<void>
}
