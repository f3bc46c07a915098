import { Rota, type Sender } from './queue'

/** Length of a time slice in milliseconds. Between two slices the event loop handles other work. */
const length = 10
/** Responses that need more time slices count as long. */
const few = 10

/** Waiting responses, with the function that resumes each. */
const waiting = new Map<Turns, () => void>()
const rota = new Rota()
let end = 0
/** Whether requests that arrive in the same tick share the current time slice. */
let isShared = false

/** Time slices for creating a response, so that long responses don't block the only thread. */
export class Turns implements Sender {
  readonly address: string
  readonly #account: string
  #count = 0
  #next = Promise.resolve()

  constructor({ address, account }: Sender) {
    this.address = address
    this.#account = account
  }

  /** Most responses finish within their first time slice, and wait for it only under load. */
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

  /** Waits for the next time slice, which resumes all parts of a response: each must check `isOver` again. */
  next(): Promise<void> {
    if (!waiting.has(this)) {
      if (!waiting.size) setImmediate(giveNext)
      this.#next = new Promise((goOn) => waiting.set(this, goOn))
    }
    return this.#next
  }

  /** All long responses of an address count as one account when the accounts take turns. */
  get account(): string {
    return this.#count < few ? this.#account : 'long'
  }

  /** Short responses first. Long ones finish one after another, because each takes memory until then. */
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
