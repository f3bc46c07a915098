import type { Network } from './networks'
import type { Pixels } from './photo'
import type { ImagePyramid } from './image-pyramid'

/** A piece that the finder sees. All lengths are pixels of the photo. */
export interface Detection extends BoundingBox {
  /** That there is a piece: 0 to 1. */
  readonly confidence: number
  readonly x: number
  readonly y: number
  readonly length: number
  readonly breadth: number
  /** The direction of its length. */
  readonly angle: number
  /** How far two studs lie apart. */
  readonly pitch: number
  /** How bright white looks here: the logarithms of red, green and blue light. */
  readonly whitePoint: readonly [number, number, number]
}

const channels = 15 // numbers that it says of a spot
export const minConfidence = 0.35 // less finds more pieces, and more that are none
const maxOverlap = 0.6
const maxTypicalLength = 240 // pixels: when most pieces look longer, the finder sees more of them from further away

export async function detectPieces(
  finder: Network,
  view: ImagePyramid,
  threshold: number,
): Promise<Detection[]> {
  const [photo, half, quarter] = view
  const found = await runDetector(finder, photo, half!, threshold)
  const typical = found.map(({ length }) => length).sort((a, b) => a - b)[found.length >> 1] ?? Infinity
  return quarter && typical > maxTypicalLength ? runDetector(finder, photo, quarter, threshold) : found
}

async function runDetector(
  finder: Network,
  photo: Pixels,
  shown: Pixels,
  threshold: number,
): Promise<Detection[]> {
  const { seen } = await finder({ photo: [shown.data.slice(), shown.height, shown.width, 3] })
  const across = shown.width / 4 // it speaks of fields of 4 × 4 pixels
  const cell = photo.width / across
  const found: Detection[] = []
  for (let at = 0; at < seen!.length; at += channels) {
    if (seen![at]! < threshold) continue
    const spot = at / channels
    const said = seen!.subarray(at, at + channels)
    found.push(decodeDetection(said, Math.floor(spot / across), spot % across, cell, photo))
  }
  found.sort((a, b) => b.confidence - a.confidence)
  const kept: Detection[] = []
  for (const piece of found)
    if (!kept.some((other) => intersectionOverUnion(piece, other) > maxOverlap)) kept.push(piece)
  return kept
}

function decodeDetection(
  seen: Float32Array,
  row: number,
  column: number,
  cell: number,
  photo: Pixels,
): Detection {
  const read = (channel: number) => seen[channel]!
  const x = (column + 0.5 + read(1)) * cell
  const y = (row + 0.5 + read(2)) * cell
  const halfWidth = 4 * cell * Math.exp(read(3))
  const halfHeight = 4 * cell * Math.exp(read(4))
  return {
    confidence: read(0),
    x,
    y,
    left: Math.max(0, x - halfWidth),
    top: Math.max(0, y - halfHeight),
    right: Math.min(photo.width, x + halfWidth),
    bottom: Math.min(photo.height, y + halfHeight),
    length: 8 * cell * Math.exp(read(5)),
    breadth: 8 * cell * Math.exp(read(6)),
    angle: direction([read(8), read(9)], [read(10), read(11)]),
    pitch: 4 * cell * Math.exp(read(7)),
    whitePoint: [read(12), read(13), read(14)],
  }
}

/** `long` knows roughly where the length lies, `edge` exactly how the edges lie, but not which is the long one. */
function direction(long: [number, number], edge: [number, number]): number {
  const rough = Math.atan2(long[1], long[0]) / 2
  if (Math.hypot(...edge) < 0.25) return rough
  const exact = Math.atan2(edge[1], edge[0]) / 4
  return exact + Math.round((rough - exact) / (Math.PI / 2)) * (Math.PI / 2)
}

/** The piece that someone drew a box around; `found` are those that the finder saw. */
export function detectionInBox(box: BoundingBox, found: readonly Detection[]): Detection {
  const likely = found
    .map((piece) => ({ piece, shared: intersectionOverUnion(piece, box) }))
    .sort((a, b) => b.shared - a.shared)
  const [best] = likely
  if (best && best.shared > 0.4) return { ...best.piece, ...box }
  const [width, height] = [box.right - box.left, box.bottom - box.top]
  return {
    ...box,
    confidence: 1,
    x: (box.left + box.right) / 2,
    y: (box.top + box.bottom) / 2,
    length: Math.max(width, height),
    breadth: Math.min(width, height),
    angle: width < height ? Math.PI / 2 : 0,
    pitch: found[0]?.pitch ?? Math.min(width, height) / 2,
    whitePoint: found[0]?.whitePoint ?? [0, 0, 0],
  }
}

export interface BoundingBox {
  readonly left: number
  readonly top: number
  readonly right: number
  readonly bottom: number
}

/** The shared part of two boxes: 0 to 1. */
export function intersectionOverUnion(a: BoundingBox, b: BoundingBox): number {
  const width = Math.min(a.right, b.right) - Math.max(a.left, b.left)
  const height = Math.min(a.bottom, b.bottom) - Math.max(a.top, b.top)
  if (width <= 0 || height <= 0) return 0
  const area = (box: BoundingBox) => (box.right - box.left) * (box.bottom - box.top)
  return (width * height) / (area(a) + area(b) - width * height)
}
