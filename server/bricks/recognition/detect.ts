import type { Network } from './networks'
import type { Pixels } from './photo'
import type { ImagePyramid } from './image-pyramid'

/** A brick detected by the finder. Lengths are in pixels of the photo. */
export interface Detection extends BoundingBox {
  /** Probability that this really is a brick, from 0 to 1. */
  readonly confidence: number
  readonly x: number
  readonly y: number
  readonly length: number
  readonly breadth: number
  /** Direction of the longer side in radians. */
  readonly angle: number
  /** Distance between neighbouring studs. */
  readonly pitch: number
  /** Brightness of a white surface near the brick: logarithms of its red, green and blue light. */
  readonly whitePoint: readonly [number, number, number]
}

const channelCount = 15 // numbers that the finder returns for each cell
export const minConfidence = 0.3 // a lower value finds more bricks, but also more false ones
const maxOverlap = 0.6 // if two detections overlap more, they count as the same brick
const maxTypicalLength = 240 // pixels; if most bricks are longer, the finder works better on a smaller photo

export async function detectBricks(
  finder: Network,
  pyramid: ImagePyramid,
  threshold: number,
): Promise<Detection[]> {
  const [photo, half, quarter] = pyramid
  const detections = await runDetector(finder, photo, half!, threshold)
  const medianLength =
    detections.map(({ length }) => length).sort((a, b) => a - b)[detections.length >> 1] ?? Infinity
  return quarter && medianLength > maxTypicalLength
    ? runDetector(finder, photo, quarter, threshold)
    : detections
}

async function runDetector(
  finder: Network,
  photo: Pixels,
  input: Pixels,
  threshold: number,
): Promise<Detection[]> {
  const { seen: output } = await finder({ photo: [input.data.slice(), input.height, input.width, 3] })
  const columnCount = input.width / 4 // a cell has 4 × 4 pixels
  const cellSize = photo.width / columnCount
  const detections: Detection[] = []
  for (let offset = 0; offset < output!.length; offset += channelCount) {
    if (output![offset]! < threshold) continue
    const cell = offset / channelCount
    const values = output!.subarray(offset, offset + channelCount)
    detections.push(
      decodeDetection(values, Math.floor(cell / columnCount), cell % columnCount, cellSize, photo),
    )
  }
  detections.sort((a, b) => b.confidence - a.confidence)
  const distinct: Detection[] = []
  for (const brick of detections)
    if (!distinct.some((other) => isSameBrick(brick, other))) distinct.push(brick)
  return distinct
}

/**
 * The boxes of two long diagonal bricks side by side overlap like those of a single brick, but their centres
 * are a breadth apart.
 */
function isSameBrick(a: Detection, b: Detection): boolean {
  const sidewaysDistance = Math.abs((a.x - b.x) * Math.sin(b.angle) - (a.y - b.y) * Math.cos(b.angle))
  return intersectionOverUnion(a, b) > maxOverlap && sidewaysDistance < Math.min(a.breadth, b.breadth) / 2
}

function decodeDetection(
  values: Float32Array,
  row: number,
  column: number,
  cellSize: number,
  photo: Pixels,
): Detection {
  const read = (channel: number) => values[channel]!
  const x = (column + 0.5 + read(1)) * cellSize
  const y = (row + 0.5 + read(2)) * cellSize
  const halfWidth = 4 * cellSize * Math.exp(read(3))
  const halfHeight = 4 * cellSize * Math.exp(read(4))
  return {
    confidence: read(0),
    x,
    y,
    left: Math.max(0, x - halfWidth),
    top: Math.max(0, y - halfHeight),
    right: Math.min(photo.width, x + halfWidth),
    bottom: Math.min(photo.height, y + halfHeight),
    length: 8 * cellSize * Math.exp(read(5)),
    breadth: 8 * cellSize * Math.exp(read(6)),
    angle: combineDirections([read(8), read(9)], [read(10), read(11)]),
    pitch: 4 * cellSize * Math.exp(read(7)),
    whitePoint: [read(12), read(13), read(14)],
  }
}

/**
 * Combines two outputs of the finder: `lengthDirection` is imprecise, `edgeDirection` is precise but doesn't
 * tell the longer side from the shorter one.
 */
function combineDirections(lengthDirection: [number, number], edgeDirection: [number, number]): number {
  const rough = Math.atan2(lengthDirection[1], lengthDirection[0]) / 2
  if (Math.hypot(...edgeDirection) < 0.25) return rough
  const exact = Math.atan2(edgeDirection[1], edgeDirection[0]) / 4
  return exact + Math.round((rough - exact) / (Math.PI / 2)) * (Math.PI / 2)
}

/** Returns the brick in a box that the user has drawn: the detection that fits it best, or else a new one. */
export function detectionInBox(box: BoundingBox, detections: readonly Detection[]): Detection {
  const candidates = detections
    .map((brick) => ({ brick, overlap: intersectionOverUnion(brick, box) }))
    .sort((a, b) => b.overlap - a.overlap)
  const [best] = candidates
  if (best && best.overlap > 0.4) return { ...best.brick, ...box }
  const [width, height] = [box.right - box.left, box.bottom - box.top]
  return {
    ...box,
    confidence: 1,
    x: (box.left + box.right) / 2,
    y: (box.top + box.bottom) / 2,
    length: Math.max(width, height),
    breadth: Math.min(width, height),
    angle: width < height ? Math.PI / 2 : 0,
    pitch: detections[0]?.pitch ?? Math.min(width, height) / 2,
    whitePoint: detections[0]?.whitePoint ?? [0, 0, 0],
  }
}

interface BoundingBox {
  readonly left: number
  readonly top: number
  readonly right: number
  readonly bottom: number
}

/** Returns the shared area divided by the area that both boxes cover together, from 0 to 1. */
export function intersectionOverUnion(a: BoundingBox, b: BoundingBox): number {
  const width = Math.min(a.right, b.right) - Math.max(a.left, b.left)
  const height = Math.min(a.bottom, b.bottom) - Math.max(a.top, b.top)
  if (width <= 0 || height <= 0) return 0
  const area = (box: BoundingBox) => (box.right - box.left) * (box.bottom - box.top)
  return (width * height) / (area(a) + area(b) - width * height)
}
