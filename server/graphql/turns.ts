/** In milliseconds. Between two turns the server does what else there is. */
const length = 10
/** Answers that need more are long. */
const few = 10

const waiting = new Set<Turns>()
let isNextPlanned = false
let end = 0

/** Of the work on one answer. */
export class Turns {
  #count = 0
  readonly #paused: (() => void)[] = []

  get isOver(): boolean {
    return performance.now() > end
  }

  /** The first one is not waited for: most answers are done with it. */
  begin(): void {
    end = performance.now() + length
  }

  next(): Promise<void> {
    waiting.add(this)
    planNext()
    return new Promise((resume) => this.#paused.push(resume))
  }

  /** Short answers go first. Of the long ones one is finished after the other, as each fills memory until it is. */
  get #rank(): number {
    return this.#count < few ? this.#count : few + 1 / this.#count
  }

  static giveNext(this: void): void {
    isNextPlanned = false
    const [first] = [...waiting].sort((one, other) => one.#rank - other.#rank)
    if (!first) return
    first.#count++
    first.begin()
    first.#goOn()
  }

  #goOn(): void {
    const resume = this.#paused.shift()
    if (!this.#paused.length) waiting.delete(this)
    resume?.()
    // The next tick comes when all is done that could go on, if it is asked for amid that.
    queueMicrotask(() => {
      process.nextTick(() => {
        if (this.#paused.length && !this.isOver) this.#goOn()
        else if (waiting.size) planNext()
      })
    })
  }
}

function planNext(): void {
  if (isNextPlanned) return
  isNextPlanned = true
  setImmediate(Turns.giveNext)
}
