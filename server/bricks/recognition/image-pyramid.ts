import type { Pixels } from './photo'

/**
 * The photo in full, half, quarter size and so on. `cropRotated` reads the size that is closest to its
 * result, because scaling down a lot in one step would skip pixels.
 */
export type ImagePyramid = readonly [Pixels, ...Pixels[]]

export function buildPyramid(photo: Pixels): ImagePyramid {
  const levels: [Pixels, ...Pixels[]] = [photo]
  let last = photo
  while (Math.min(last.width, last.height) > 150 || levels.length < 2) levels.push((last = halve(last)))
  return levels
}

function halve({ data, width, height }: Pixels): Pixels {
  const halfSize = { width: width >> 1, height: height >> 1 }
  const halfData = new Uint8Array(new SharedArrayBuffer(halfSize.width * halfSize.height * 3))
  let to = 0
  for (let y = 0; y < halfSize.height; y++)
    for (let x = 0; x < halfSize.width; x++)
      for (let k = 0; k < 3; k++) {
        const at = (y * 2 * width + x * 2) * 3 + k
        const below = at + width * 3
        halfData[to++] = (data[at]! + data[at + 3]! + data[below]! + data[below + 3]! + 2) >> 2
      }
  return { ...halfSize, data: halfData }
}

/**
 * Writes a square section around (x, y), rotated by `angle`, into `target`. `side`: length of its sides in
 * the photo, in pixels. `size`: length of its sides in `target`.
 */
export function cropRotated(
  pyramid: ImagePyramid,
  { x, y }: { readonly x: number; readonly y: number },
  angle: number,
  side: number,
  size: number,
  target: Uint8Array,
): void {
  let level = 0
  while (side / size / 2 ** level > 1.5 && level + 1 < pyramid.length) level++
  const { data, width, height } = pyramid[level]!
  const scale = 2 ** level
  const right = (Math.cos(angle) * side) / size / scale
  const down = (Math.sin(angle) * side) / size / scale
  const middle = (size - 1) / 2
  let to = 0
  for (let row = 0; row < size; row++)
    for (let column = 0; column < size; column++) {
      const u = x / scale - 0.5 + right * (column - middle) - down * (row - middle)
      const v = y / scale - 0.5 + down * (column - middle) + right * (row - middle)
      const clampedX = Math.max(0, Math.min(width - 1.001, u))
      const clampedY = Math.max(0, Math.min(height - 1.001, v))
      const [i, j] = [Math.floor(clampedX), Math.floor(clampedY)]
      const [a, b] = [clampedX - i, clampedY - j]
      const at = (j * width + i) * 3
      const below = at + width * 3
      for (let k = 0; k < 3; k++) {
        const top = data[at + k]! * (1 - a) + data[at + 3 + k]! * a
        const bottom = data[below + k]! * (1 - a) + data[below + 3 + k]! * a
        target[to++] = top * (1 - b) + bottom * b + 0.5
      }
    }
}
