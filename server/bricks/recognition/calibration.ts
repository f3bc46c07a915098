import type { Detection } from './detect'
import type { Network } from './networks'
import { cropRotated, type ImagePyramid } from './image-pyramid'

const size = 48 // of the picture in which the scaler sees a piece
const steps = 48 // lengths that it tells apart, evenly in the logarithm
const minStuds = 0.35 // studs
const maxStuds = 14

/** What holds for the whole photo. */
export interface Calibration {
  /** How bright white looks: the logarithms of red, green and blue light. */
  readonly whitePoint: readonly [number, number, number]
  /** How far two studs lie apart in the photo's middle, in pixels. */
  readonly pitch: number
  /** How its logarithm grows to the right and down: a tilted phone sees what is near in a larger size. */
  readonly slope: readonly [number, number]
}

/** A piece's way from the photo's middle; the photo's long side is 1. */
export function relativePosition(
  { x, y }: { readonly x: number; readonly y: number },
  [{ width, height }]: ImagePyramid,
) {
  const long = Math.max(width, height)
  return [(x - width / 2) / long, (y - height / 2) / long] as const
}

/** The logarithm of how much longer a stud looks at a place than in the middle. */
export function logScaleAt([across, down]: readonly [number, number], slope: Calibration['slope']): number {
  return across * slope[0] + down * slope[1]
}

export async function calibrate(
  scaler: Network,
  view: ImagePyramid,
  pieces: readonly Detection[],
): Promise<Calibration> {
  const channel = (k: 0 | 1 | 2) => median(pieces.map((piece) => piece.whitePoint[k]))
  const whitePoint = [channel(0), channel(1), channel(2)] as const
  const slope = measureSlope(
    pieces.map((piece) => [...relativePosition(piece, view), Math.log(piece.pitch)] as const),
  )
  return { whitePoint, slope, pitch: await measurePitch(scaler, view, pieces, whitePoint, slope) }
}

type Spot = readonly [across: number, down: number, pitch: number]

/** The plane that fits best, found again without what lies far from it. Small slopes are mostly chance and made smaller. */
function measureSlope(all: readonly Spot[]): Calibration['slope'] {
  let spots = all
  let slope: [number, number] = [0, 0]
  for (const _ of [1, 2]) {
    const mean = ([0, 1, 2] as const).map((k) => sum(spots.map((spot) => spot[k])) / spots.length)
    const apart = spots.map((spot) => spot.map((value, k) => value - mean[k]!) as unknown as Spot)
    const both = (i: 0 | 1 | 2, k: 0 | 1 | 2) => sum(apart.map((spot) => spot[i] * spot[k]))
    const [a, b, c, right, down] = [both(0, 0) + 0.3, both(0, 1), both(1, 1) + 0.3, both(0, 2), both(1, 2)]
    slope = [(c * right - b * down) / (a * c - b * b), (a * down - b * right) / (a * c - b * b)]
    const off = apart.map(([across, along, pitch]) => Math.abs(pitch - logScaleAt([across, along], slope)))
    const far = (2.5 * sum(off)) / off.length
    spots = spots.filter((_, i) => off[i]! <= far)
  }
  const steep = slope[0] ** 2 + slope[1] ** 2
  return [(slope[0] * steep) / (steep + 0.05), (slope[1] * steep) / (steep + 0.05)]
}

/** Each piece says how many studs long it may be; the distance between studs on which most agree is taken. */
async function measurePitch(
  scaler: Network,
  view: ImagePyramid,
  pieces: readonly Detection[],
  whitePoint: Calibration['whitePoint'],
  slope: Calibration['slope'],
): Promise<number> {
  if (pieces.length === 0) return 0
  const bytes = size * size * 3
  const pictures = new Uint8Array(pieces.length * bytes)
  pieces.forEach((piece, i) =>
    cropRotated(
      view,
      piece,
      piece.angle,
      piece.length * 1.25,
      size,
      pictures.subarray(i * bytes, (i + 1) * bytes),
    ),
  )
  const { lengths } = await scaler({
    pictures: [pictures, pieces.length, size, size, 3],
    light: [Float32Array.from(whitePoint), 3],
  })
  const here = pieces.map((piece) => logScaleAt(relativePosition(piece, view), slope))
  const guess = median(pieces.map((piece, i) => Math.log(piece.pitch) - here[i]!))
  let best = { agreement: -Infinity, pitch: 0 }
  for (let log = guess - 1; log < guess + 1; log += 0.01) {
    let agreement = -(((log - guess) / 0.4) ** 2) / 2
    pieces.forEach((piece, i) => {
      const studs = Math.log(piece.length / minStuds) - log - here[i]!
      const step = (studs / Math.log(maxStuds / minStuds)) * (steps - 1)
      agreement += Math.log(0.01 + between(lengths!.subarray(i * steps, (i + 1) * steps), step))
    })
    if (agreement > best.agreement) best = { agreement, pitch: Math.exp(log) }
  }
  return best.pitch
}

function between(shares: Float32Array, place: number): number {
  const at = Math.max(0, Math.min(shares.length - 1.001, place))
  const below = Math.floor(at)
  return shares[below]! * (below + 1 - at) + shares[below + 1]! * (at - below)
}

const sum = (values: readonly number[]) => values.reduce((a, b) => a + b, 0)

function median(values: readonly number[]): number {
  return [...values].sort((a, b) => a - b)[values.length >> 1] ?? 0
}
