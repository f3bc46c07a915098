import { Worker } from 'node:worker_threads'
import type { Classification } from './classify'
import type { Task } from './worker'

const batchSize = 8 // pieces

/**
 * Naming takes longest, so that several threads share the pieces of a photo. Smaller photos pass, but every other time it
 * is the turn of whose came first: else a large one would wait for ever beside a class that goes on scanning.
 */
export class NamerPool {
  readonly #free: Worker[]
  readonly #waiting: { readonly size: number; readonly begin: (namer: Worker) => void }[] = []
  #turns = 0

  constructor(count: number) {
    const file = new URL('worker.mjs', import.meta.url)
    this.#free = Array.from({ length: count }, () => new Worker(file, { execArgv: [] }))
  }

  async name({ pieces, ...photo }: Task): Promise<Classification[]> {
    const named: Promise<Classification[]>[] = []
    for (let at = 0; at < pieces.length; at += batchSize)
      named.push(this.#namePortion({ ...photo, pieces: pieces.slice(at, at + batchSize) }, pieces.length))
    return (await Promise.all(named)).flat()
  }

  /** `size`: how many pieces the whole photo has. */
  async #namePortion(task: Task, size: number): Promise<Classification[]> {
    const namer =
      this.#free.pop() ?? (await new Promise<Worker>((begin) => this.#waiting.push({ size, begin })))
    const answer = await new Promise<Classification[] | Error>((resolve) => {
      namer.once('message', resolve)
      // oxlint-disable-next-line unicorn/require-post-message-target-origin -- threads have no origin
      namer.postMessage(task)
    })
    const sizes = this.#waiting.map((one) => one.size)
    const [next] = this.#waiting.splice(this.#turns++ % 2 ? 0 : sizes.indexOf(Math.min(...sizes)), 1)
    if (next) next.begin(namer)
    else this.#free.push(namer)
    if (answer instanceof Error) throw answer
    return answer
  }
}
