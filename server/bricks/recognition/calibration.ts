import type { Detection } from './detect'
import type { Network } from './networks'
import { cropRotated, type ImagePyramid } from './image-pyramid'

const inputSize = 48 // side of each brick's picture, in pixels
const lengthSteps = 48 // number of lengths that the `scaler` network distinguishes, evenly spaced on a logarithmic scale
const minStuds = 0.35 // shortest of these lengths
const maxStuds = 14 // longest of these lengths

/** Properties of the whole photo, which all its bricks share. */
export interface Calibration {
  /** Brightness of a white surface: logarithms of its red, green and blue light. */
  readonly whitePoint: readonly [number, number, number]
  /** Distance between neighbouring studs in the centre of the photo, in pixels. */
  readonly pitch: number
  /**
   * How much log(pitch) grows to the right and downwards, per length of the photo's long side. In a tilted
   * photo, closer bricks appear larger.
   */
  readonly slope: readonly [number, number]
}

/** Returns the offset of a brick from the centre of the photo, as a fraction of the photo's long side. */
export function relativePosition(
  { x, y }: { readonly x: number; readonly y: number },
  [{ width, height }]: ImagePyramid,
) {
  const longSide = Math.max(width, height)
  return [(x - width / 2) / longSide, (y - height / 2) / longSide] as const
}

/** Returns the logarithm of how much larger a stud appears at this position than in the centre. */
export function logScaleAt([across, down]: readonly [number, number], slope: Calibration['slope']): number {
  return across * slope[0] + down * slope[1]
}

export async function calibrate(
  scaler: Network,
  pyramid: ImagePyramid,
  bricks: readonly Detection[],
): Promise<Calibration> {
  const medianOfChannel = (k: 0 | 1 | 2) => median(bricks.map((brick) => brick.whitePoint[k]))
  const whitePoint = [medianOfChannel(0), medianOfChannel(1), medianOfChannel(2)] as const
  const slope = measureSlope(
    bricks.map((brick) => [...relativePosition(brick, pyramid), Math.log(brick.pitch)] as const),
  )
  return { whitePoint, slope, pitch: await measurePitch(scaler, pyramid, bricks, whitePoint, slope) }
}

type LogPitchSample = readonly [across: number, down: number, logPitch: number]

/**
 * Fits a plane to the logarithms of the pitches, and once more without outliers. Reduces small slopes, which
 * are mostly noise.
 */
function measureSlope(samples: readonly LogPitchSample[]): Calibration['slope'] {
  let inliers = samples
  let slope: [number, number] = [0, 0]
  for (const _ of [1, 2]) {
    const mean = ([0, 1, 2] as const).map((k) => sum(inliers.map((sample) => sample[k])) / inliers.length)
    const deviations = inliers.map(
      (sample) => sample.map((value, k) => value - mean[k]!) as unknown as LogPitchSample,
    )
    const sumOfProducts = (i: 0 | 1 | 2, k: 0 | 1 | 2) =>
      sum(deviations.map((sample) => sample[i] * sample[k]))
    const [xx, xy, yy, xPitch, yPitch] = [
      sumOfProducts(0, 0) + 0.3,
      sumOfProducts(0, 1),
      sumOfProducts(1, 1) + 0.3,
      sumOfProducts(0, 2),
      sumOfProducts(1, 2),
    ]
    slope = [
      (yy * xPitch - xy * yPitch) / (xx * yy - xy * xy),
      (xx * yPitch - xy * xPitch) / (xx * yy - xy * xy),
    ]
    const errors = deviations.map(([across, down, logPitch]) =>
      Math.abs(logPitch - logScaleAt([across, down], slope)),
    )
    const maxError = (2.5 * sum(errors)) / errors.length
    inliers = inliers.filter((_, i) => errors[i]! <= maxError)
  }
  const steepness = slope[0] ** 2 + slope[1] ** 2
  return [(slope[0] * steepness) / (steepness + 0.05), (slope[1] * steepness) / (steepness + 0.05)]
}

/**
 * Estimates the distance between neighbouring studs. For each brick, the scaler returns how probable each
 * length in studs is. The distance that fits most bricks wins.
 */
async function measurePitch(
  scaler: Network,
  pyramid: ImagePyramid,
  bricks: readonly Detection[],
  whitePoint: Calibration['whitePoint'],
  slope: Calibration['slope'],
): Promise<number> {
  if (bricks.length === 0) return 0
  const bytesPerPicture = inputSize * inputSize * 3
  const pictures = new Uint8Array(bricks.length * bytesPerPicture)
  bricks.forEach((brick, i) =>
    cropRotated(
      pyramid,
      brick,
      brick.angle,
      brick.length * 1.25,
      inputSize,
      pictures.subarray(i * bytesPerPicture, (i + 1) * bytesPerPicture),
    ),
  )
  const { lengths } = await scaler({
    pictures: [pictures, bricks.length, inputSize, inputSize, 3],
    light: [Float32Array.from(whitePoint), 3],
  })
  const logScales = bricks.map((brick) => logScaleAt(relativePosition(brick, pyramid), slope))
  const guess = median(bricks.map((brick, i) => Math.log(brick.pitch) - logScales[i]!))
  let best = { agreement: -Infinity, pitch: 0 }
  for (let logPitch = guess - 1; logPitch < guess + 1; logPitch += 0.01) {
    let agreement = -(((logPitch - guess) / 0.4) ** 2) / 2
    bricks.forEach((brick, i) => {
      const logStuds = Math.log(brick.length / minStuds) - logPitch - logScales[i]!
      const step = (logStuds / Math.log(maxStuds / minStuds)) * (lengthSteps - 1)
      agreement += Math.log(
        0.01 + interpolate(lengths!.subarray(i * lengthSteps, (i + 1) * lengthSteps), step),
      )
    })
    if (agreement > best.agreement) best = { agreement, pitch: Math.exp(logPitch) }
  }
  return best.pitch
}

function interpolate(values: Float32Array, position: number): number {
  const clamped = Math.max(0, Math.min(values.length - 1.001, position))
  const lower = Math.floor(clamped)
  return values[lower]! * (lower + 1 - clamped) + values[lower + 1]! * (clamped - lower)
}

const sum = (values: readonly number[]) => values.reduce((a, b) => a + b, 0)

function median(values: readonly number[]): number {
  return [...values].sort((a, b) => a - b)[values.length >> 1] ?? 0
}
