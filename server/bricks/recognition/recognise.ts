import { readCatalogue } from '../catalogue'
import { findPieces, leastSure, overlap, pieceIn, type Outline } from './find'
import type { Box, FoundPiece } from './index'
import type { Name } from './name'
import { Namers } from './namers'
import { loadNetwork } from './networks'
import { readPhoto, type Pixels } from './photo'
import { measure } from './scale'
import { viewOf } from './view'
import type { Task } from './worker'

const leastSureInBox = 0.03 // someone says that there is a piece

/** Finds and names the pieces of a photo; with a box, in fractions of the photo, only the one in it. */
export function createRecognition(namers: number): (photo: Uint8Array, box?: Box) => Promise<FoundPiece[]> {
  const named = new Namers(namers)
  const networks = Promise.all([loadNetwork('finder'), loadNetwork('scaler')])
  const colours = new Map(readCatalogue().colours.map((colour) => [colour.name, colour]))
  let last: Promise<unknown> = Promise.resolve()

  async function find(pixels: Pixels, box?: Box): Promise<Task> {
    const [finder, scaler] = await networks
    const view = viewOf(pixels)
    let pieces = await findPieces(finder, view, box ? leastSureInBox : leastSure)
    if (box) {
      const piece = pieceIn(inPixels(box, pixels), pieces)
      pieces = [piece, ...pieces.filter((other) => other.sure >= leastSure && overlap(other, piece) < 0.4)]
    }
    const setting = await measure(scaler, view, pieces)
    return { view, setting, pieces: box ? pieces.slice(0, 1) : pieces }
  }

  function describe(piece: Outline, { suggestions, colour }: Name, { width, height }: Pixels): FoundPiece {
    const { rgb, family } = colours.get(colour)!
    const { left, top, right, bottom } = piece
    const box = { left: left / width, top: top / height, right: right / width, bottom: bottom / height }
    return { box, ...suggestions[0], suggestions, colour, rgb: [...rgb], family, sure: piece.sure }
  }

  return async (photo, box) => {
    // Some take long to read, which must not keep others waiting.
    const pixels = await readPhoto(photo)
    // One photo after the other: finding takes much memory. Meanwhile the threads name what was found before.
    const finding = last.then(() => find(pixels, box))
    last = finding.catch(() => {})
    const found = await finding
    const names = await named.name(found)
    return names.map((name, i) => describe(found.pieces[i]!, name, found.view[0]))
  }
}

function inPixels({ left, top, right, bottom }: Box, { width, height }: Pixels): Box {
  return { left: left * width, top: top * height, right: right * width, bottom: bottom * height }
}
