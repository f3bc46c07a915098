import { readCatalogue } from '../catalogue'
import { detectBricks, minConfidence, intersectionOverUnion, detectionInBox, type Detection } from './detect'
import type { Box, FoundBrick } from './index'
import type { Classification } from './classify'
import { NamerPool } from './namer-pool'
import { loadNetwork } from './networks'
import { readPixels, type Pixels } from './photo'
import { calibrate } from './calibration'
import { buildPyramid } from './image-pyramid'
import type { ClassificationTask } from './worker'

const minConfidenceInBox = 0.03 // very low, as the user says that there is a brick

/** Returns a function that recognises all bricks of a photo, or only the one in `box`. */
export function createPipeline(workerCount: number): (photo: Uint8Array, box?: Box) => Promise<FoundBrick[]> {
  const namerPool = new NamerPool(workerCount)
  const networks = Promise.all([loadNetwork('finder'), loadNetwork('scaler')])
  const colours = new Map(readCatalogue().colours.map((colour) => [colour.name, colour]))
  let lastDetection: Promise<unknown> = Promise.resolve()

  async function detect(pixels: Pixels, box?: Box): Promise<ClassificationTask> {
    const [finder, scaler] = await networks
    const pyramid = buildPyramid(pixels)
    let bricks = await detectBricks(finder, pyramid, box ? minConfidenceInBox : minConfidence)
    if (box) {
      const brick = detectionInBox(inPixels(box, pixels), bricks)
      // `calibrate` measures the whole photo, so it needs the other bricks, too.
      bricks = [
        brick,
        ...bricks.filter(
          (other) => other.confidence >= minConfidence && intersectionOverUnion(other, brick) < 0.4,
        ),
      ]
    }
    const calibration = await calibrate(scaler, pyramid, bricks)
    return { pyramid, calibration, bricks: box ? bricks.slice(0, 1) : bricks }
  }

  function toFoundBrick(
    brick: Detection,
    { suggestions, colour }: Classification,
    { width, height }: Pixels,
  ): FoundBrick {
    const { rgb, family } = colours.get(colour)!
    const { left, top, right, bottom } = brick
    const box = { left: left / width, top: top / height, right: right / width, bottom: bottom / height }
    return {
      box,
      ...suggestions[0],
      suggestions,
      colour,
      rgb: [...rgb],
      family,
      confidence: brick.confidence,
    }
  }

  return async (photo, box) => {
    // Decodes the photo before it enters the queue below, so that slow decoding doesn't block the photos
    // behind it.
    const pixels = await readPixels(photo)
    // Bricks are detected in one photo at a time, because this takes much memory. At the same time, the
    // workers classify the bricks of earlier photos.
    const detection = lastDetection.then(() => detect(pixels, box))
    lastDetection = detection.catch(() => {})
    const task = await detection
    const classifications = await namerPool.classify(task)
    return classifications.map((classification, i) =>
      toFoundBrick(task.bricks[i]!, classification, task.pyramid[0]),
    )
  }
}

function inPixels({ left, top, right, bottom }: Box, { width, height }: Pixels): Box {
  return { left: left * width, top: top * height, right: right * width, bottom: bottom * height }
}
