import { Queue, type Sender } from '../queue'

/**
 * Limits how many operations run at the same time, for each user and for each address. Each operation may
 * need several megabytes for its response.
 */
export class OperationQueues {
  /** The app sends no more than ten operations at once. */
  readonly #users = new KeyedQueues(20)
  /** A whole school may share an address. */
  readonly #addresses = new KeyedQueues(60)

  run<Result>(userId: string, address: string, operation: () => Promise<Result>): Promise<Result> {
    const sender = { address, account: userId }
    return this.#users.run(userId, sender, () => this.#addresses.run(address, sender, operation))
  }
}

/** A queue for each key, which exists only while it contains tasks. */
class KeyedQueues {
  readonly #queues = new Map<string, { readonly queue: Queue; size: number }>()

  constructor(private readonly concurrency: number) {}

  async run<Result>(key: string, sender: Sender, task: () => Promise<Result>): Promise<Result> {
    const entry = this.#queues.get(key) ?? { queue: new Queue(this.concurrency), size: 0 }
    this.#queues.set(key, entry)
    entry.size++
    try {
      return await entry.queue.run(sender, task)
    } finally {
      entry.size--
      if (!entry.size) this.#queues.delete(key)
    }
  }
}
