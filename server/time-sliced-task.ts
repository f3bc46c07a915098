import { RoundRobin, type Sender } from './queue'

/** Duration of a time slice, after which the event loop handles other work. */
const sliceMs = 10
/** Number of time slices after which a response counts as long. */
const shortTaskSlices = 10

/** Tasks that wait for their next time slice, with the function that resumes each. */
const waiting = new Map<TimeSlicedTask, () => void>()
const roundRobin = new RoundRobin()
let sliceEnd = 0
/**
 * Whether a request has begun a time slice in the current turn of the event loop. Other new requests then
 * share that slice.
 */
let isSliceShared = false

/**
 * Divides the creation of a response into time slices, so that long responses don't block the only thread.
 */
export class TimeSlicedTask implements Sender {
  readonly address: string
  readonly #account: string
  #sliceCount = 0
  #resumed = Promise.resolve()

  constructor({ address, account }: Sender) {
    this.address = address
    this.#account = account
  }

  /**
   * Waits for the first time slice, which begins immediately unless the server is busy. Most responses finish
   * within it.
   */
  async begin(): Promise<void> {
    if (waiting.size || (isSliceShared && this.isSliceOver)) return this.nextSlice()
    if (isSliceShared) return
    isSliceShared = true
    setImmediate(() => (isSliceShared = false))
    sliceEnd = performance.now() + sliceMs
  }

  get isSliceOver(): boolean {
    return performance.now() > sliceEnd
  }

  /**
   * Waits for the next time slice of this response. All fields that wait for it resume in the same slice, so
   * each must check `isSliceOver` again.
   */
  nextSlice(): Promise<void> {
    if (!waiting.has(this)) {
      if (!waiting.size) setImmediate(resumeNext)
      this.#resumed = new Promise((resume) => waiting.set(this, resume))
    }
    return this.#resumed
  }

  /** The account that `RoundRobin` sees. All long responses of an address count as one account. */
  get account(): string {
    return this.#sliceCount < shortTaskSlices ? this.#account : 'long'
  }

  /**
   * Order in which tasks resume if `RoundRobin` treats them equally: short responses before long ones. Long
   * responses are completed one after another, because each takes memory until it is finished.
   */
  get rank(): number {
    return this.#sliceCount < shortTaskSlices ? this.#sliceCount : shortTaskSlices + 1 / this.#sliceCount
  }

  resume(): void {
    this.#sliceCount++
    sliceEnd = performance.now() + sliceMs
    waiting.get(this)?.()
    waiting.delete(this)
  }
}

function resumeNext(): void {
  roundRobin.takeNext([...waiting.keys()].sort((a, b) => a.rank - b.rank))?.resume()
  if (waiting.size) setImmediate(resumeNext)
  else roundRobin.reset()
}
