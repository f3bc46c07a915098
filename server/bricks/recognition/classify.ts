import type { Detection } from './detect'
import type { Network } from './networks'
import { logScaleAt, relativePosition, type Calibration } from './calibration'
import { cropRotated, type ImagePyramid } from './image-pyramid'
import names from './names.json' with { type: 'json' }

export interface Suggestion {
  part: string
  /** 0 to 1 */
  score: number
}

export interface Classification {
  /** Up to five, the best first. */
  readonly suggestions: [Suggestion, ...Suggestion[]]
  readonly colour: string
}

const size = 160 // of the picture in which the namer sees a piece

/** Looks at a piece from both ends, at a square one from all sides; what is said most counts. */
export async function classifyPiece(
  namer: Network,
  view: ImagePyramid,
  piece: Detection,
  { whitePoint, pitch, slope }: Calibration,
): Promise<Classification> {
  const place = relativePosition(piece, view)
  const here = pitch * Math.exp(logScaleAt(place, slope))
  const side = piece.length * 1.05 + 1.5 * here // with its shadow, which tells its height
  const quarters = piece.breadth / piece.length > 0.88 ? [0, 1, 2, 3] : [0, 2]
  const bytes = size * size * 3
  const pictures = new Uint8Array(quarters.length * bytes)
  const features = quarters.flatMap((quarter, i) => {
    const angle = piece.angle + (quarter * Math.PI) / 2
    cropRotated(view, piece, angle, side, size, pictures.subarray(i * bytes, (i + 1) * bytes))
    return [piece.length / here, piece.breadth / here, ...turned(place, angle), ...turned(slope, angle)]
  })
  const { parts, colours } = await namer({
    pictures: [pictures, quarters.length, size, size, 3],
    light: [Float32Array.from(whitePoint), 3],
    told: [Float32Array.from(features), quarters.length, 6],
  })
  const suggestions = likeliest(parts!, names.parts).slice(0, 5)
  const [colour] = likeliest(colours!, names.colours)
  return {
    suggestions: suggestions.map(({ name, share }) => ({
      part: name,
      score: share,
    })) as Classification['suggestions'],
    colour: colour!.name,
  }
}

/** How a direction in the photo looks in a picture that is turned by an angle. */
function turned([across, down]: readonly [number, number], angle: number): [number, number] {
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
  return [cos * across + sin * down, cos * down - sin * across]
}

function likeliest(shares: Float32Array, names: readonly string[]): { name: string; share: number }[] {
  return names.map((name, i) => ({ name, share: shares[i]! })).sort((a, b) => b.share - a.share)
}
