import { Worker } from 'node:worker_threads'
import type { Name } from './name'
import type { Task } from './worker'

/** A thread that names pieces, one task after the other. */
class Namer {
  readonly #worker = new Worker(new URL('worker.mjs', import.meta.url), { execArgv: [] })
  readonly #waiting: ((answer: Name[] | Error) => void)[] = []

  constructor() {
    this.#worker.on('message', (answer: Name[] | Error) => this.#waiting.shift()!(answer))
  }

  get tasks(): number {
    return this.#waiting.length
  }

  name(task: Task): Promise<Name[]> {
    return new Promise((resolve, reject) => {
      this.#waiting.push((answer) => (answer instanceof Error ? reject(answer) : resolve(answer)))
      // oxlint-disable-next-line unicorn/require-post-message-target-origin -- threads have no origin
      this.#worker.postMessage(task)
    })
  }
}

const worthAThread = 8 // pieces

/** Naming takes longest, so that several threads share the pieces of a photo. */
export class Namers {
  readonly #namers

  constructor(count: number) {
    this.#namers = Array.from({ length: count }, () => new Namer())
  }

  async name({ pieces, ...photo }: Task): Promise<Name[]> {
    const share = Math.max(worthAThread, Math.ceil(pieces.length / this.#namers.length))
    const named: Promise<Name[]>[] = []
    for (let i = 0; i < pieces.length; i += share) {
      const freest = this.#namers.reduce((one, other) => (other.tasks < one.tasks ? other : one))
      named.push(freest.name({ ...photo, pieces: pieces.slice(i, i + share) }))
    }
    return (await Promise.all(named)).flat()
  }
}
