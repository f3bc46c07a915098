import { tooBusy } from './graphql/errors'

/** The client that a request comes from. A whole school may share one address. */
export interface Sender {
  readonly address: string
  /** Empty if nobody is signed in. */
  readonly account: string
}

export const unknownSender: Sender = { address: '', account: '' }

/** Decides who is next: addresses take turns, and the accounts of an address do too. */
export class RoundRobin {
  #turnCount = 0
  readonly #lastTurns = new Map<string, number>()

  /**
   * Returns the next item. The address whose last turn is the longest ago comes first; the accounts of an
   * address take turns in the same way.
   */
  takeNext<Item extends Sender>(waiting: readonly Item[]): Item | undefined {
    let chosen: Item | undefined
    let oldestTurns = [Infinity, Infinity] as const
    for (const item of waiting) {
      const address = this.#lastTurns.get(item.address) ?? 0
      if (address > oldestTurns[0]) continue
      const account = this.#lastTurns.get(accountKey(item)) ?? 0
      if (address === oldestTurns[0] && account >= oldestTurns[1]) continue
      chosen = item
      oldestTurns = [address, account]
    }
    this.#turnCount++
    if (chosen) this.#lastTurns.set(chosen.address, this.#turnCount).set(accountKey(chosen), this.#turnCount)
    return chosen
  }

  /** Deletes all recorded turns. Called when no items are left. */
  reset(): void {
    this.#lastTurns.clear()
  }
}

function accountKey({ address, account }: Sender): string {
  return `${address} ${account}`
}

/** How long an address counts as slow after a slow task. */
const slowAddressTtlMs = 600_000

interface Task extends Sender {
  readonly isOutdated: () => boolean
  readonly start: () => void
  readonly reject: (error: Error) => void
}

/**
 * Limits how many tasks run at the same time. A single client may use all slots, but takes turns when other
 * clients wait. If the queue is full, it rejects an outdated task, or else the newest one of the client with the
 * most waiting tasks.
 */
export class Queue {
  readonly #roundRobin = new RoundRobin()
  readonly #running = new Set<Task>()
  readonly #waiting = new Set<Task>()
  readonly #slowAddresses = new Set<string>()

  constructor(
    /**
     * Maximum number of tasks that run at the same time. It is doubled for addresses without a running task,
     * so that they don't have to wait for long.
     */
    private readonly concurrency: number,
    /** Maximum number of running and waiting tasks. */
    private readonly maxTasks = Infinity,
    /**
     * If a task takes longer than this, its address counts as slow for a while. All slow addresses together
     * count as one client, so that they only delay each other.
     */
    private readonly slowAfterMs = Infinity,
  ) {}

  /** `isOutdated`: whether the result of the task has become useless while it was waiting. */
  async run<Result>(
    { address, account }: Sender,
    work: () => Promise<Result>,
    isOutdated = () => false,
  ): Promise<Result> {
    let task!: Task
    await new Promise<void>((start, reject) => {
      task = { address, account, isOutdated, start, reject }
      this.#waiting.add(task)
      this.#startNext()
      if (this.#waiting.size + this.#running.size > this.maxTasks) this.#rejectOne()
    })
    const start = performance.now()
    try {
      return await work()
    } finally {
      if (performance.now() - start > this.slowAfterMs) {
        this.#slowAddresses.add(address)
        setTimeout(() => this.#slowAddresses.delete(address), slowAddressTtlMs).unref()
      }
      this.#running.delete(task)
      this.#startNext()
    }
  }

  #startNext(): void {
    const clientOf = ({ address }: Task) => (this.#slowAddresses.has(address) ? 'slow' : address)
    while (this.#running.size < 2 * this.concurrency) {
      const busyClients = new Set([...this.#running].map(clientOf))
      const isAtLimit = this.#running.size >= this.concurrency
      const ready = [...this.#waiting].filter((task) => !isAtLimit || !busyClients.has(clientOf(task)))
      const next = this.#roundRobin.takeNext(ready)
      if (!next) break
      this.#waiting.delete(next)
      this.#running.add(next)
      next.start()
    }
    if (!this.#running.size) this.#roundRobin.reset()
  }

  #rejectOne(): void {
    const newestFirst = [...this.#waiting].reverse()
    const address = mostFrequent(newestFirst.map((task) => task.address))
    const ofAddress = newestFirst.filter((task) => task.address === address)
    const account = mostFrequent(ofAddress.map((task) => task.account))
    const rejected =
      newestFirst.find((task) => task.isOutdated()) ?? ofAddress.find((task) => task.account === account)!
    this.#waiting.delete(rejected)
    rejected.reject(tooBusy())
  }
}

/** Returns the most frequent value, or the first one if several are equally frequent. */
function mostFrequent(values: readonly string[]): string | undefined {
  const counts = new Map<string, number>()
  for (const value of values) counts.set(value, (counts.get(value) ?? 0) + 1)
  return [...counts].sort(([, a], [, b]) => b - a)[0]?.[0]
}
