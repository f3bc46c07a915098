import type { Outline } from './find'
import type { Networks, Picture } from './networks'
import type { Gain, View } from './view'

const size = 48 // of the picture in which the scaler sees a piece
const steps = 48 // lengths that it tells apart, evenly in the logarithm
const shortest = 0.35 // studs
const longest = 14

/** The light that most pieces speak of. */
export function measureLight(pieces: readonly Outline[]): Gain {
  const channel = (k: 0 | 1 | 2) => Math.exp(-median(pieces.map((piece) => piece.light[k])) / 2.2)
  return [channel(0), channel(1), channel(2)]
}

/** How many pixels lie between two studs. Each piece says how many studs long it may be; the distance on which most agree is taken. */
export function measurePitch(networks: Networks, view: View, pieces: readonly Outline[], gain: Gain): number {
  const start = networks.mark()
  const width = networks.layer('scaler.f', networks.picture(6, 6, 64), 0).channels * 36
  const seen = networks.picture(1, pieces.length, width, 0)
  const mark = networks.mark()
  pieces.forEach((piece, i) => {
    const picture = networks.picture(size, size, 3)
    view.cut(piece.x, piece.y, piece.angle, (piece.length * 1.25) / size, gain, picture)
    const deep = [...'abcde'].reduce((x, name) => networks.layer(`scaler.${name}`, x), picture)
    const answer = networks.layer('scaler.f', deep, 0)
    networks.floats.copyWithin(seen.at + i * width, answer.at, answer.at + width)
    networks.release(mark)
  })
  const answer = networks.layer('scaler.out', networks.layer('scaler.full', seen, 0), 0)
  const votes = pieces.map((_, i) => shares(networks, answer, i))
  networks.release(start)

  const guess = Math.log(median(pieces.map((piece) => piece.pitch)))
  let best = { agreement: -Infinity, pitch: 0 }
  for (let log = Math.log(8); log < Math.log(200); log += 0.01) {
    let agreement = -(((log - guess) / 0.4) ** 2) / 2
    pieces.forEach((piece, i) => {
      const studs = Math.log(piece.length / shortest) - log
      const step = (studs / Math.log(longest / shortest)) * (steps - 1)
      agreement += Math.log(0.01 + between(votes[i]!, step))
    })
    if (agreement > best.agreement) best = { agreement, pitch: Math.exp(log) }
  }
  return best.pitch
}

/** What one row of an answer gives to each choice; together they are 1. */
export function shares(
  networks: Networks,
  answer: Picture,
  row: number,
  count = answer.channels,
): Float64Array {
  const at = answer.at + row * answer.channels
  const values = Float64Array.from(networks.floats.subarray(at, at + count))
  const top = Math.max(...values)
  const raised = values.map((value) => Math.exp(value - top))
  const all = raised.reduce((a, b) => a + b, 0)
  return raised.map((value) => value / all)
}

function between(values: Float64Array, place: number): number {
  const at = Math.max(0, Math.min(values.length - 1.001, place))
  const below = Math.floor(at)
  return values[below]! * (below + 1 - at) + values[below + 1]! * (at - below)
}

function median(values: readonly number[]): number {
  return [...values].sort((a, b) => a - b)[values.length >> 1] ?? 0
}
