import type { Outline } from './find'
import type { Networks, Picture } from './networks'
import { shares } from './scale'
import type { Gain, View } from './view'

export interface Suggestion {
  part: string
  /** 0 to 1 */
  score: number
}

export interface Name {
  /** Up to five, the best first. */
  readonly suggestions: [Suggestion, ...Suggestion[]]
  readonly colour: string
}

/** What holds for the whole photo. */
export interface Setting {
  readonly pitch: number
  readonly gain: Gain
}

const size = 80 // of the picture in which the namer sees a piece
const steps = 24 // in which it is told a length

/** Names pieces. Each is looked at from both ends, square ones from all sides, and what is said most counts. */
export function namePieces(
  networks: Networks,
  view: View,
  pieces: readonly Outline[],
  setting: Setting,
): Name[] {
  return pieces.map((piece) => {
    const start = networks.mark()
    const quarters = piece.breadth / piece.length > 0.88 ? [0, 1, 2, 3] : [0, 2]
    const said = quarters.map((quarter) =>
      look(networks, view, piece, piece.angle + (quarter * Math.PI) / 2, setting),
    )
    networks.release(start)
    const parts = agree(said.map(({ part }) => part))
    const [colour] = agree(said.map(({ colour }) => colour))
    const suggestions = parts
      .slice(0, 5)
      .map(({ index, share }) => ({ part: networks.parts[index]!, score: share }))
    return { suggestions: suggestions as Name['suggestions'], colour: networks.colours[colour!.index]! }
  })
}

function look(networks: Networks, view: View, piece: Outline, angle: number, { pitch, gain }: Setting) {
  const picture = networks.picture(size, size, 3, 2)
  const side = piece.length * 1.05 + 1.5 * pitch // with its shadow, which tells its height
  view.cut(piece.x, piece.y, angle, side / size, gain, picture)
  const layer = (name: string, x: Picture, pad?: number) => networks.layer(`namer.${name}`, x, pad)
  const pair = (name: string, x: Picture) => networks.pair(`namer.${name}`, x)
  const coarse = pair('e', layer('d', pair('c', layer('b', layer('a', picture)))))
  const shape = layer('h', pair('g', layer('f', coarse)), 0)

  const long = Math.max(view.width, view.height)
  const across = (piece.x - view.width / 2) / long
  const down = (piece.y - view.height / 2) / long
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
  const told = [
    ...inSteps(piece.length / pitch),
    ...inSteps(piece.breadth / pitch),
    3 * (cos * across + sin * down),
    3 * (cos * down - sin * across),
  ]
  const known = layer('known', join(networks, shape, told), 0)
  const tint = layer('tint', join(networks, known, mosaic(networks, picture), true), 0)
  return {
    part: shares(networks, layer('part', known, 0), 0, networks.parts.length),
    colour: shares(networks, layer('colour', tint, 0), 0, networks.colours.length),
  }
}

/** A size in studs as soft steps, which a network reads more easily than a number. */
function inSteps(studs: number): number[] {
  return Array.from({ length: steps }, (_, i) => {
    const step = -1.2 + (3.9 * i) / (steps - 1)
    return Math.exp(-(((Math.log(studs) - step) / 0.13) ** 2))
  })
}

/** One row of a picture's values and others. */
function join(networks: Networks, x: Picture, more: readonly number[], before = false): Picture {
  const count = x.height * x.width * x.channels
  const row = networks.picture(1, 1, count + more.length, 0)
  networks.floats.copyWithin(row.at + (before ? more.length : 0), x.at, x.at + count)
  networks.floats.set(more, row.at + (before ? 0 : count))
  return row
}

/** The picture in fields of 8 x 8 pixels, each with the mean of its colours. */
function mosaic({ floats }: Networks, picture: Picture): number[] {
  const across = size / 8
  const fields = Array.from({ length: across * across * 3 }, () => 0)
  for (let row = 0; row < size; row++)
    for (let column = 0; column < size; column++)
      for (let k = 0; k < 3; k++)
        fields[((row >> 3) * across + (column >> 3)) * 3 + k]! +=
          floats[picture.first + row * picture.row + column * 3 + k]! / 64
  return fields
}

/** What several looks gave to each choice, joined; the likeliest first. */
function agree(said: readonly Float64Array[]): { index: number; share: number }[] {
  const joined = said[0]!.map((_, i) => {
    const logs = said.map((shares) => Math.log(shares[i]! + 1e-12))
    return Math.exp(logs.reduce((a, b) => a + b, 0) / said.length)
  })
  const all = joined.reduce((a, b) => a + b, 0)
  return Array.from(joined, (share, index) => ({ index, share: share / all })).sort(
    (a, b) => b.share - a.share,
  )
}
