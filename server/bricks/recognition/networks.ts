import { readFileSync } from 'node:fs'

/** A picture of floats in the networks' memory, with `pad` zeros around it. Places count floats. */
export interface Picture {
  readonly at: number
  readonly height: number
  readonly width: number
  readonly channels: number
  readonly pad: number
  /** From one row to the next. */
  readonly row: number
  /** The first value inside the border. */
  readonly first: number
}

interface Layer {
  readonly at: number
  readonly in: number
  readonly out: number
  readonly k: number
  readonly stride: number
  readonly relu: 0 | 1
}

interface Head {
  readonly layers: Readonly<Record<string, Layer>>
  readonly parts: readonly string[]
  readonly colours: readonly string[]
}

/** The functions of tools/recognition/networks.c. Addresses count bytes, rows count floats. */
interface Code {
  convolve(...numbers: number[]): void
  add(...numbers: number[]): void
  unfold(...numbers: number[]): void
  halve(...numbers: number[]): void
  cut(...numbers: number[]): void
}

const pages = 2560 // of 64 KB: enough for a square photo
const codeFloats = 32768 // the code's own stack and constants lie below the weights

const file = (name: string) => readFileSync(new URL(name, import.meta.url))

/** The trained networks with the memory that they work in. What is made after `mark` is given back by `release`. */
export class Networks {
  readonly parts: readonly string[]
  readonly colours: readonly string[]
  readonly code: Code
  readonly floats: Float32Array
  readonly bytes: Uint8Array
  readonly #layers: Readonly<Record<string, Layer>>
  #free: number

  constructor() {
    const memory = new WebAssembly.Memory({ initial: pages })
    const module = new WebAssembly.Module(file('networks.wasm'))
    this.code = new WebAssembly.Instance(module, { env: { memory } }).exports as unknown as Code
    this.floats = new Float32Array(memory.buffer)
    this.bytes = new Uint8Array(memory.buffer)

    // weights.bin: the length of its head, the head as JSON, then all weights as half floats.
    const weights = file('weights.bin')
    const start = 4 + weights.readUInt32LE(0)
    const head = JSON.parse(weights.toString('utf8', 4, start)) as Head
    this.#layers = head.layers
    this.parts = head.parts
    this.colours = head.colours
    const count = (weights.length - start) / 2
    for (let i = 0; i < count; i++) this.floats[codeFloats + i] = half(weights.readUInt16LE(start + i * 2))
    this.#free = codeFloats + Math.ceil(count / 4) * 4
  }

  mark(): number {
    return this.#free
  }

  release(mark: number): void {
    this.#free = mark
  }

  /** Room for so many floats, all zero. */
  take(count: number): number {
    const at = this.#free
    this.#free += Math.ceil(count / 4) * 4
    if (this.#free > this.floats.length) throw new Error('The photo needs more memory than there is')
    this.floats.fill(0, at, this.#free)
    return at
  }

  picture(height: number, width: number, channels: number, pad = 1): Picture {
    const row = (width + 2 * pad) * channels
    const at = this.take((height + 2 * pad) * row)
    return { at, height, width, channels, pad, row, first: at + pad * row + pad * channels }
  }

  /** Runs one layer; the answer has `pad` zeros around it. */
  layer(name: string, x: Picture, pad = 1): Picture {
    const layer = this.#layers[name]
    if (!layer || layer.in !== x.channels) throw new Error(`The weights do not fit layer ${name}`)
    const { k, stride, out, relu } = layer
    const y = this.picture(Math.ceil(x.height / stride), Math.ceil(x.width / stride), out, pad)
    const corner = x.at + (x.pad - (k >> 1)) * (x.row + x.channels)
    const weights = codeFloats + layer.at
    const bias = weights + k * k * layer.in * out
    this.code.convolve(
      ...[corner * 4, x.row, layer.in, weights * 4, bias * 4],
      ...[y.first * 4, y.height, y.width, out, y.row, k, stride, relu],
    )
    return y
  }

  /** Two layers whose answer is added to what they were given. */
  pair(name: string, x: Picture): Picture {
    return this.add(x, this.layer(`${name}.b`, this.layer(`${name}.a`, x)))
  }

  /** Adds x to y, which may be a whole number of times as large, and gives y. */
  add(x: Picture, y: Picture): Picture {
    const scale = Math.round(y.width / x.width)
    this.code.add(x.first * 4, x.row, y.first * 4, y.height, y.width, y.channels, y.row, scale)
    return y
  }
}

function half(bits: number): number {
  const sign = bits & 0x8000 ? -1 : 1
  const power = (bits >> 10) & 31
  const rest = bits & 1023
  return sign * (power ? 2 ** (power - 15) * (1 + rest / 1024) : 2 ** -14 * (rest / 1024))
}
