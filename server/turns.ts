import { Rota, type Sender } from './queue'

/** In milliseconds. Between two turns the server does what else there is. */
const length = 10
/** Answers that need more are long. */
const few = 10

/** With what lets them go on. */
const waiting = new Map<Turns, () => void>()
const rota = new Rota()
let end = 0
/** Whoever asks in the same moment as others shares one turn with them. */
let isShared = false

/** Of the work on one answer, in the one thread that makes them all. */
export class Turns implements Sender {
  readonly address: string
  readonly #account: string
  #count = 0
  #next = Promise.resolve()

  constructor({ address, account }: Sender) {
    this.address = address
    this.#account = account
  }

  /** Most answers are done with their first turn, for which they wait only when much is going on. */
  async begin(): Promise<void> {
    if (waiting.size || (isShared && this.isOver)) return this.next()
    if (isShared) return
    isShared = true
    setImmediate(() => (isShared = false))
    end = performance.now() + length
  }

  get isOver(): boolean {
    return performance.now() > end
  }

  /** All of an answer that waits goes on at once: so each has to look whether the turn is over again. */
  next(): Promise<void> {
    if (!waiting.has(this)) {
      if (!waiting.size) setImmediate(giveNext)
      this.#next = new Promise((goOn) => waiting.set(this, goOn))
    }
    return this.#next
  }

  /** The long answers of an address take turns with its accounts as if they were all of one. */
  get account(): string {
    return this.#count < few ? this.#account : 'long'
  }

  /** Of those one is finished after the other, as each fills memory until it is. */
  get rank(): number {
    return this.#count < few ? this.#count : few + 1 / this.#count
  }

  goOn(): void {
    this.#count++
    end = performance.now() + length
    waiting.get(this)?.()
    waiting.delete(this)
  }
}

function giveNext(): void {
  rota.choose([...waiting.keys()].sort((one, other) => one.rank - other.rank))?.goOn()
  if (waiting.size) setImmediate(giveNext)
  else rota.clear()
}
