import { tooBusy } from './graphql/errors'

/** The client that a request comes from. A whole school may share one address. */
export interface Sender {
  readonly address: string
  /** Empty if nobody is signed in. */
  readonly account: string
}

export const nobody: Sender = { address: '', account: '' }

/** Fair scheduling: addresses take turns, and so do the accounts of an address. */
export class Rota {
  #turns = 0
  readonly #last = new Map<string, number>()

  /** Returns the item whose address, then whose account, had its last turn longest ago; else the first. */
  choose<Waiting extends Sender>(waiting: readonly Waiting[]): Waiting | undefined {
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
  clear(): void {
    this.#last.clear()
  }
}

function accountKey({ address, account }: Sender): string {
  return `${address} ${account}`
}

/** How long an address counts as slow, in milliseconds. */
const memory = 600_000

interface Place extends Sender {
  readonly start: () => void
  readonly refuse: (error: Error) => void
}

/**
 * Limits how many tasks run at the same time. A single client may use all slots; when others wait, they take
 * turns. If the queue is full, the client with the most waiting tasks loses the last of them.
 */
export class Queue {
  readonly #rota = new Rota()
  readonly #atWork = new Set<Place>()
  readonly #waiting = new Set<Place>()
  readonly #slow = new Set<string>()

  /**
   * `atOnce`: tasks that run at the same time. As many again may run for addresses without a running task, so
   * that they needn't wait for others. `long`: in milliseconds. Addresses with a longer task count as one, so
   * that they only delay each other.
   */
  constructor(
    private readonly atOnce: number,
    private readonly mostPlaces = Infinity,
    private readonly long = Infinity,
  ) {}

  async do<Result>({ address, account }: Sender, work: () => Promise<Result>): Promise<Result> {
    let place!: Place
    await new Promise<void>((start, refuse) => {
      place = { address, account, start, refuse }
      this.#waiting.add(place)
      this.#startNext()
      if (this.#waiting.size + this.#atWork.size > this.mostPlaces) this.#refuseOne()
    })
    const start = performance.now()
    try {
      return await work()
    } finally {
      if (performance.now() - start > this.long) {
        this.#slow.add(address)
        setTimeout(() => this.#slow.delete(address), memory).unref()
      }
      this.#atWork.delete(place)
      this.#startNext()
    }
  }

  #startNext(): void {
    const nameOf = ({ address }: Place) => (this.#slow.has(address) ? 'slow' : address)
    while (this.#atWork.size < 2 * this.atOnce) {
      const served = new Set([...this.#atWork].map(nameOf))
      const isFull = this.#atWork.size >= this.atOnce
      const ready = [...this.#waiting].filter((place) => !isFull || !served.has(nameOf(place)))
      const next = this.#rota.choose(ready)
      if (!next) break
      this.#waiting.delete(next)
      this.#atWork.add(next)
      next.start()
    }
    if (!this.#atWork.size) this.#rota.clear()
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
