/** In milliseconds. Between two turns the server does what else there is. */
const length = 10
/** Answers that need more are long. */
const few = 10

/** With what lets them go on. */
const waiting = new Map<Turns, () => void>()
let end = 0

/** Of the work on one answer. */
export class Turns {
  #count = 0
  #next = Promise.resolve()

  /** The first one is not waited for: most answers are done with it. */
  begin(): void {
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

  /** Short answers go first. Of the long ones one is finished after the other, as each fills memory until it is. */
  get rank(): number {
    return this.#count < few ? this.#count : few + 1 / this.#count
  }

  goOn(): void {
    this.#count++
    this.begin()
    waiting.get(this)?.()
    waiting.delete(this)
  }
}

function giveNext(): void {
  const [first] = [...waiting.keys()].sort((one, other) => one.rank - other.rank)
  first?.goOn()
  if (waiting.size) setImmediate(giveNext)
}
