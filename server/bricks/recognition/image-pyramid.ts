import type { Pixels } from './photo'

/** The photo in full size, half, a quarter … so that nothing is lost by making it smaller. */
export type ImagePyramid = readonly [Pixels, ...Pixels[]]

export function buildPyramid(photo: Pixels): ImagePyramid {
  const view: [Pixels, ...Pixels[]] = [photo]
  let last = photo
  while (Math.min(last.width, last.height) > 150 || view.length < 2) view.push((last = halved(last)))
  return view
}

function halved({ data, width, height }: Pixels): Pixels {
  const half = { width: width >> 1, height: height >> 1 }
  const smaller = new Uint8Array(new SharedArrayBuffer(half.width * half.height * 3))
  let to = 0
  for (let y = 0; y < half.height; y++)
    for (let x = 0; x < half.width; x++)
      for (let k = 0; k < 3; k++) {
        const at = (y * 2 * width + x * 2) * 3 + k
        const below = at + width * 3
        smaller[to++] = (data[at]! + data[at + 3]! + data[below]! + data[below + 3]! + 2) >> 2
      }
  return { ...half, data: smaller }
}

/** Cuts out a square about (x, y), turned by an angle. `side`: pixels of the photo; `size`: pixels of the picture. */
export function cropRotated(
  view: ImagePyramid,
  { x, y }: { readonly x: number; readonly y: number },
  angle: number,
  side: number,
  size: number,
  into: Uint8Array,
): void {
  let level = 0
  while (side / size / 2 ** level > 1.5 && level + 1 < view.length) level++
  const { data, width, height } = view[level]!
  const scale = 2 ** level
  const right = (Math.cos(angle) * side) / size / scale
  const down = (Math.sin(angle) * side) / size / scale
  const middle = (size - 1) / 2
  let to = 0
  for (let row = 0; row < size; row++)
    for (let column = 0; column < size; column++) {
      const u = x / scale - 0.5 + right * (column - middle) - down * (row - middle)
      const v = y / scale - 0.5 + down * (column - middle) + right * (row - middle)
      const across = Math.max(0, Math.min(width - 1.001, u))
      const along = Math.max(0, Math.min(height - 1.001, v))
      const [i, j] = [Math.floor(across), Math.floor(along)]
      const [a, b] = [across - i, along - j]
      const at = (j * width + i) * 3
      const below = at + width * 3
      for (let k = 0; k < 3; k++) {
        const top = data[at + k]! * (1 - a) + data[at + 3 + k]! * a
        const low = data[below + k]! * (1 - a) + data[below + 3 + k]! * a
        into[to++] = top * (1 - b) + low * b + 0.5
      }
    }
}
