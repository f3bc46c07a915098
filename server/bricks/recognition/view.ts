import type { Networks, Picture } from './networks'
import type { Pixels } from './photo'

interface Level {
  /** Address in the networks' memory. */
  readonly at: number
  readonly width: number
  readonly height: number
}

/** What makes white look white in the light of the photo: factors for red, green and blue. */
export type Gain = readonly [number, number, number]

/** The photo in the networks' memory, in full size, half, a quarter … so that nothing is lost by making it smaller. */
export class View {
  readonly width: number
  readonly height: number
  readonly #networks: Networks
  readonly #levels: Level[]

  constructor(networks: Networks, { data, width, height }: Pixels) {
    this.width = width
    this.height = height
    this.#networks = networks
    const place = (bytes: number) => networks.take(Math.ceil(bytes / 4) + 1) * 4
    let level: Level = { at: place(data.length), width, height }
    networks.bytes.set(data, level.at)
    this.#levels = [level]
    while (Math.min(level.width, level.height) > 150) {
      const half = { width: level.width >> 1, height: level.height >> 1 }
      const smaller = { at: place(half.width * half.height * 3), ...half }
      networks.code.halve(level.at, level.width, level.height, smaller.at)
      this.#levels.push((level = smaller))
    }
  }

  /** Half the photo's size, or its mirror image; rows and columns are a multiple of four. */
  small(mirrored: boolean): Picture {
    const { at, width, height } = this.#levels[1] ?? this.#levels[0]!
    const picture = this.#networks.picture(height & ~3, width & ~3, 3)
    const { first, row } = picture
    this.#networks.code.unfold(at, width, first * 4, picture.height, picture.width, row, mirrored ? 1 : 0)
    return picture
  }

  /** Cuts out what lies about (x, y), turned by an angle, in white light. `step`: the photo's pixels for one of the picture. */
  cut(x: number, y: number, angle: number, step: number, gain: Gain, into: Picture): void {
    let scale = 1
    let index = 0
    while (step / scale > 1.5 && index + 1 < this.#levels.length) {
      scale *= 2
      index++
    }
    const { at, width, height } = this.#levels[index]!
    const right = [(Math.cos(angle) * step) / scale, (Math.sin(angle) * step) / scale]
    this.#networks.code.cut(
      ...[at, width, height, x / scale, y / scale, ...right, ...gain],
      ...[into.first * 4, into.height, into.width, into.row],
    )
  }
}
