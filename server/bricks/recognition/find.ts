import type { Networks, Picture } from './networks'
import type { View } from './view'

/** A piece that the finder sees. All lengths are pixels of the photo. */
export interface Outline extends Edges {
  /** That there is a piece: 0 to 1. */
  readonly sure: number
  readonly x: number
  readonly y: number
  readonly length: number
  readonly breadth: number
  /** The direction of its length. */
  readonly angle: number
  /** How far two studs lie apart. */
  readonly pitch: number
  /** How bright white looks here: the logarithms of red, green and blue light. */
  readonly light: readonly [number, number, number]
}

const cell = 8 // pixels of the photo for one spot of the finder's answer
export const leastSure = 0.35 // less finds more pieces, and more that are none
const mostOverlap = 0.6

/** Which numbers of the answer change their sign in a mirror: the place across and the sines of angles. */
const turned = new Set([1, 9, 11])

export function findPieces(networks: Networks, view: View, sure: number): Outline[] {
  const start = networks.mark()
  const seen = look(networks, view.small(false))
  const mirrored = look(networks, view.small(true))
  const spot = (x: Picture, row: number, column: number, channel: number) =>
    networks.floats[x.first + row * x.row + column * x.channels + channel]!
  const read = (row: number, column: number, channel: number) => {
    const other = spot(mirrored, row, seen.width - 1 - column, channel)
    return (spot(seen, row, column, channel) + (turned.has(channel) ? -other : other)) / 2
  }

  const heat = new Float32Array((seen.height + 2) * (seen.width + 2)).fill(-Infinity)
  const across = seen.width + 2
  for (let row = 0; row < seen.height; row++)
    for (let column = 0; column < seen.width; column++)
      heat[(row + 1) * across + column + 1] = read(row, column, 0)

  const least = Math.log(sure / (1 - sure))
  const around = [-across - 1, -across, -across + 1, -1, 1, across - 1, across, across + 1]
  const found: Outline[] = []
  for (let row = 0; row < seen.height; row++)
    for (let column = 0; column < seen.width; column++) {
      const at = (row + 1) * across + column + 1
      const value = heat[at]!
      if (value < least || around.some((step) => heat[at + step]! > value)) continue
      found.push(outline((channel) => read(row, column, channel), row, column, view))
    }
  networks.release(start)
  found.sort((a, b) => b.sure - a.sure)
  const kept: Outline[] = []
  for (const piece of found) if (!kept.some((other) => overlap(piece, other) > mostOverlap)) kept.push(piece)
  return kept
}

function look(networks: Networks, photo: Picture): Picture {
  const layer = (name: string, x: Picture) => networks.layer(`finder.${name}`, x)
  const pair = (name: string, x: Picture) => networks.pair(`finder.${name}`, x)
  const fine = layer('b', layer('a', photo))
  const middle = pair('d', layer('c', fine))
  const coarse = pair('f', layer('e', middle))
  const far = networks.add(layer('i', pair('h', layer('g', coarse))), coarse)
  const near = networks.add(layer('j', far), middle)
  return layer('out', layer('m', networks.add(layer('l', layer('k', near)), fine)))
}

function outline(read: (channel: number) => number, row: number, column: number, view: View): Outline {
  const x = (column + 0.5 + read(1)) * cell
  const y = (row + 0.5 + read(2)) * cell
  const halfWidth = 32 * Math.exp(read(3))
  const halfHeight = 32 * Math.exp(read(4))
  return {
    sure: 1 / (1 + Math.exp(-read(0))),
    x,
    y,
    left: Math.max(0, x - halfWidth),
    top: Math.max(0, y - halfHeight),
    right: Math.min(view.width, x + halfWidth),
    bottom: Math.min(view.height, y + halfHeight),
    length: 64 * Math.exp(read(5)),
    breadth: 64 * Math.exp(read(6)),
    angle: direction([read(8), read(9)], [read(10), read(11)]),
    pitch: 32 * Math.exp(read(7)),
    light: [read(12), read(13), read(14)],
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
export function pieceIn(box: Edges, found: readonly Outline[]): Outline {
  const likely = found
    .map((piece) => ({ piece, shared: overlap(piece, box) }))
    .sort((a, b) => b.shared - a.shared)
  const [best] = likely
  if (best && best.shared > 0.4) return { ...best.piece, ...box }
  const [width, height] = [box.right - box.left, box.bottom - box.top]
  return {
    ...box,
    sure: 1,
    x: (box.left + box.right) / 2,
    y: (box.top + box.bottom) / 2,
    length: Math.max(width, height),
    breadth: Math.min(width, height),
    angle: width < height ? Math.PI / 2 : 0,
    pitch: found[0]?.pitch ?? Math.min(width, height) / 2,
    light: found[0]?.light ?? [0, 0, 0],
  }
}

export interface Edges {
  readonly left: number
  readonly top: number
  readonly right: number
  readonly bottom: number
}

/** The shared part of two boxes: 0 to 1. */
export function overlap(a: Edges, b: Edges): number {
  const width = Math.min(a.right, b.right) - Math.max(a.left, b.left)
  const height = Math.min(a.bottom, b.bottom) - Math.max(a.top, b.top)
  if (width <= 0 || height <= 0) return 0
  const area = (box: Edges) => (box.right - box.left) * (box.bottom - box.top)
  return (width * height) / (area(a) + area(b) - width * height)
}
