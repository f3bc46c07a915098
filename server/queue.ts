import { tooBusy } from './graphql/errors'

/** The client that a request comes from. A whole school may share one address. */
export interface Sender {
  readonly address: string
  /** Empty if nobody is signed in. */
  readonly account: string
}

export const unknownSender: Sender = { address: '', account: '' }

/** Fair scheduling: addresses take turns, and so do the accounts of an address. */
export class RoundRobin {
  #turns = 0
  readonly #last = new Map<string, number>()

  /** Returns the item whose address, then whose account, had its last turn longest ago; else the first. */
  takeNext<Waiting extends Sender>(waiting: readonly Waiting[]): Waiting | undefined {
    let chosen: Waiting | undefined
    let least = [Infinity, Infinity] as const
    for (const one of waiting) {
      const address = this.#last.get(one.address) ?? 0
      if (address > least[0]) continue
      const account = this.#last.get(accountKey(one)) ?? 0
      if (address === least[0] && account >= least[1]) continue
      chosen = one
      least = [address, account]
    }
    this.#turns++
    if (chosen) this.#last.set(chosen.address, this.#turns).set(accountKey(chosen), this.#turns)
    return chosen
  }

  /** Forgets all turns, because nothing is left to do. */
  reset(): void {
    this.#last.clear()
  }
}

function accountKey({ address, account }: Sender): string {
  return `${address} ${account}`
}

/** How long an address counts as slow, in milliseconds. */
const slowAddressTtlMs = 600_000

interface Task extends Sender {
  readonly start: () => void
  readonly refuse: (error: Error) => void
}

/**
 * Limits how many tasks run at the same time. A single client may use all slots; when others wait, they take
 * turns. If the queue is full, the client with the most waiting tasks loses the last of them.
 */
export class Queue {
  readonly #roundRobin = new RoundRobin()
  readonly #atWork = new Set<Task>()
  readonly #waiting = new Set<Task>()
  readonly #slow = new Set<string>()

  /**
   * `atOnce`: tasks that run at the same time. As many again may run for addresses without a running task, so
   * that they needn't wait for others. `long`: in milliseconds. Addresses with a longer task count as one, so
   * that they only delay each other.
   */
  constructor(
    private readonly concurrency: number,
    private readonly maxTasks = Infinity,
    private readonly slowAfterMs = Infinity,
  ) {}

  async run<Result>({ address, account }: Sender, work: () => Promise<Result>): Promise<Result> {
    let task!: Task
    await new Promise<void>((start, refuse) => {
      task = { address, account, start, refuse }
      this.#waiting.add(task)
      this.#startNext()
      if (this.#waiting.size + this.#atWork.size > this.maxTasks) this.#refuseOne()
    })
    const start = performance.now()
    try {
      return await work()
    } finally {
      if (performance.now() - start > this.slowAfterMs) {
        this.#slow.add(address)
        setTimeout(() => this.#slow.delete(address), slowAddressTtlMs).unref()
      }
      this.#atWork.delete(task)
      this.#startNext()
    }
  }

  #startNext(): void {
    const nameOf = ({ address }: Task) => (this.#slow.has(address) ? 'slow' : address)
    while (this.#atWork.size < 2 * this.concurrency) {
      const served = new Set([...this.#atWork].map(nameOf))
      const isFull = this.#atWork.size >= this.concurrency
      const ready = [...this.#waiting].filter((place) => !isFull || !served.has(nameOf(place)))
      const next = this.#roundRobin.takeNext(ready)
      if (!next) break
      this.#waiting.delete(next)
      this.#atWork.add(next)
      next.start()
    }
    if (!this.#atWork.size) this.#roundRobin.reset()
  }

  #refuseOne(): void {
    const address = mostFrequent([...this.#waiting].map((place) => place.address))
    const waiting = [...this.#waiting].filter((place) => place.address === address)
    const account = mostFrequent(waiting.map((place) => place.account))
    const last = waiting.findLast((place) => place.account === account)!
    this.#waiting.delete(last)
    last.refuse(tooBusy())
  }
}

function mostFrequent(values: readonly string[]): string | undefined {
  const counts = new Map<string, number>()
  for (const value of values) counts.set(value, (counts.get(value) ?? 0) + 1)
  return [...counts].sort(([, a], [, b]) => b - a)[0]?.[0]
}
