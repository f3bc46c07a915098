import { Queue } from '../queue'

/** Each operation may need several megabytes for its response. The app sends no more than ten at once. */
const maxOperationsPerUser = 20

/** Limits how many operations of a user run at the same time. The others wait. */
export class UserQueues {
  readonly #queues = new Map<string, { readonly queue: Queue; size: number }>()

  async run<Result>(userId: string, operation: () => Promise<Result>): Promise<Result> {
    const entry = this.#queues.get(userId) ?? { queue: new Queue(maxOperationsPerUser), size: 0 }
    this.#queues.set(userId, entry)
    entry.size++
    try {
      return await entry.queue.run({ address: userId, account: '' }, operation)
    } finally {
      entry.size--
      if (!entry.size) this.#queues.delete(userId)
    }
  }
}
