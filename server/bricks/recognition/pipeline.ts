import { readCatalogue } from '../catalogue'
import { detectPieces, minConfidence, intersectionOverUnion, detectionInBox, type Detection } from './detect'
import type { Box, FoundPiece } from './index'
import type { Classification } from './classify'
import { NamerPool } from './namer-pool'
import { loadNetwork } from './networks'
import { readPixels, type Pixels } from './photo'
import { calibrate } from './calibration'
import { buildPyramid } from './image-pyramid'
import type { ClassificationTask } from './worker'

const minConfidenceInBox = 0.03 // very low, as the user says that there is a piece

/** Returns a function that recognises all pieces of a photo, or only the one in `box`. */
export function createPipeline(workerCount: number): (photo: Uint8Array, box?: Box) => Promise<FoundPiece[]> {
  const namerPool = new NamerPool(workerCount)
  const networks = Promise.all([loadNetwork('finder'), loadNetwork('scaler')])
  const colours = new Map(readCatalogue().colours.map((colour) => [colour.name, colour]))
  let lastDetection: Promise<unknown> = Promise.resolve()

  async function detect(pixels: Pixels, box?: Box): Promise<ClassificationTask> {
    const [finder, scaler] = await networks
    const pyramid = buildPyramid(pixels)
    let pieces = await detectPieces(finder, pyramid, box ? minConfidenceInBox : minConfidence)
    if (box) {
      const piece = detectionInBox(inPixels(box, pixels), pieces)
      // `calibrate` measures the whole photo, so it needs the other pieces, too.
      pieces = [
        piece,
        ...pieces.filter(
          (other) => other.confidence >= minConfidence && intersectionOverUnion(other, piece) < 0.4,
        ),
      ]
    }
    const calibration = await calibrate(scaler, pyramid, pieces)
    return { pyramid, calibration, pieces: box ? pieces.slice(0, 1) : pieces }
  }

  function toFoundPiece(
    piece: Detection,
    { suggestions, colour }: Classification,
    { width, height }: Pixels,
  ): FoundPiece {
    const { rgb, family } = colours.get(colour)!
    const { left, top, right, bottom } = piece
    const box = { left: left / width, top: top / height, right: right / width, bottom: bottom / height }
    return {
      box,
      ...suggestions[0],
      suggestions,
      colour,
      rgb: [...rgb],
      family,
      confidence: piece.confidence,
    }
  }

  return async (photo, box) => {
    // Decodes the photo before it enters the queue below, so that slow decoding doesn't block the photos
    // behind it.
    const pixels = await readPixels(photo)
    // Pieces are detected in one photo at a time, because this takes much memory. At the same time, the
    // workers classify the pieces of earlier photos.
    const detection = lastDetection.then(() => detect(pixels, box))
    lastDetection = detection.catch(() => {})
    const task = await detection
    const classifications = await namerPool.classify(task)
    return classifications.map((classification, i) =>
      toFoundPiece(task.pieces[i]!, classification, task.pyramid[0]),
    )
  }
}

function inPixels({ left, top, right, bottom }: Box, { width, height }: Pixels): Box {
  return { left: left * width, top: top * height, right: right * width, bottom: bottom * height }
}
