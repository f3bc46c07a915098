import type { Detection } from './detect'
import type { Network } from './networks'
import { logScaleAt, relativePosition, type Calibration } from './calibration'
import { cropRotated, type ImagePyramid } from './image-pyramid'
import names from './names.json' with { type: 'json' }

export interface Suggestion {
  part: string
  /** Probability that the brick is this part, from 0 to 1. */
  score: number
}

export interface Classification {
  /** Up to five parts, the most probable first. */
  readonly suggestions: [Suggestion, ...Suggestion[]]
  readonly colour: string
}

const inputSize = 160 // side of each brick's picture, in pixels

/**
 * Suggests the part and colour of a brick. The `namer` network gets the picture in two orientations, or in
 * four if the brick is almost square, and combines the results.
 */
export async function classifyBrick(
  namer: Network,
  pyramid: ImagePyramid,
  brick: Detection,
  { whitePoint, pitch, slope }: Calibration,
): Promise<Classification> {
  const position = relativePosition(brick, pyramid)
  const localPitch = pitch * Math.exp(logScaleAt(position, slope))
  const side = brick.length * 1.05 + 1.5 * localPitch // with the shadow, which reveals the brick's height
  const quarterTurns = brick.breadth / brick.length > 0.88 ? [0, 1, 2, 3] : [0, 2]
  const bytesPerPicture = inputSize * inputSize * 3
  const pictures = new Uint8Array(quarterTurns.length * bytesPerPicture)
  const features = quarterTurns.flatMap((quarterTurn, i) => {
    const angle = brick.angle + (quarterTurn * Math.PI) / 2
    cropRotated(
      pyramid,
      brick,
      angle,
      side,
      inputSize,
      pictures.subarray(i * bytesPerPicture, (i + 1) * bytesPerPicture),
    )
    return [
      brick.length / localPitch,
      brick.breadth / localPitch,
      ...toCropAxes(position, angle),
      ...toCropAxes(slope, angle),
    ]
  })
  const { parts, colours } = await namer({
    pictures: [pictures, quarterTurns.length, inputSize, inputSize, 3],
    light: [Float32Array.from(whitePoint), 3],
    told: [Float32Array.from(features), quarterTurns.length, 6],
  })
  const suggestions = sortByProbability(parts!, names.parts).slice(0, 5)
  const [colour] = sortByProbability(colours!, names.colours)
  return {
    suggestions: suggestions.map(({ name, probability }) => ({
      part: name,
      score: probability,
    })) as Classification['suggestions'],
    colour: colour!.name,
  }
}

/** Converts a direction in the photo to one in a picture that was cropped at this angle. */
function toCropAxes([across, down]: readonly [number, number], angle: number): [number, number] {
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
  return [cos * across + sin * down, cos * down - sin * across]
}

function sortByProbability(
  probabilities: Float32Array,
  names: readonly string[],
): { name: string; probability: number }[] {
  return names
    .map((name, i) => ({ name, probability: probabilities[i]! }))
    .sort((a, b) => b.probability - a.probability)
}
