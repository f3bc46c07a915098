import { findPieces, leastSure, overlap, pieceIn, type Edges, type Outline } from './find'
import { namePieces, type Name, type Setting } from './name'
import { Networks } from './networks'
import { readPhoto, type Pixels } from './photo'
import { measureLight, measurePitch } from './scale'
import { View } from './view'

/** A photo whose pieces are found but not named. Its pixels are shared between the threads. */
export interface Seen extends Setting {
  readonly pixels: Pixels
  readonly pieces: readonly Outline[]
}

/** The tasks of the worker threads. Naming takes longest, so that several threads may share the pieces of a photo. */
export interface Tasks {
  /** With a box, in fractions of the photo, only the piece in it is given. */
  find(given: { photo: Uint8Array; box?: Edges }): Promise<Seen>
  name(seen: Seen): Name[]
}

const leastSureInBox = 0.03 // someone says that there is a piece

export function createTasks(): Tasks {
  const networks = new Networks()
  const start = networks.mark()
  return {
    async find({ photo, box }) {
      const read = await readPhoto(photo)
      const data = new Uint8Array(new SharedArrayBuffer(read.data.length))
      data.set(read.data)
      const pixels = { ...read, data }
      networks.release(start)
      const view = new View(networks, pixels)
      let pieces = findPieces(networks, view, box ? leastSureInBox : leastSure)
      if (box) {
        const piece = pieceIn(inPixels(box, pixels), pieces)
        pieces = [piece, ...pieces.filter((other) => other.sure >= leastSure && overlap(other, piece) < 0.4)]
      }
      const gain = measureLight(pieces)
      const pitch = measurePitch(networks, view, pieces, gain)
      return { pixels, pieces: box ? pieces.slice(0, 1) : pieces, gain, pitch }
    },
    name(seen) {
      networks.release(start)
      return namePieces(networks, new View(networks, seen.pixels), seen.pieces, seen)
    },
  }
}

function inPixels({ left, top, right, bottom }: Edges, { width, height }: Pixels): Edges {
  return { left: left * width, top: top * height, right: right * width, bottom: bottom * height }
}
