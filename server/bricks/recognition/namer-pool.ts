import { Worker } from 'node:worker_threads'
import type { Classification } from './classify'
import type { ClassificationTask } from './worker'

const batchSize = 8 // bricks

/**
 * Classifies bricks in several threads, because this takes most of the time. Idle threads alternate between a
 * batch of the photo with the fewest bricks and the batch that has waited longest. Small photos are therefore
 * quick, but can't block a large one forever.
 */
export class NamerPool {
  readonly #idleWorkers: Worker[]
  readonly #queue: { readonly photoBrickCount: number; readonly start: (worker: Worker) => void }[] = []
  #finishedBatches = 0

  constructor(workerCount: number) {
    const file = new URL('worker.mjs', import.meta.url)
    // Keeps the workers from inheriting the flags of this process, such as `--import tsx`. `worker.mjs`
    // enables TypeScript itself.
    this.#idleWorkers = Array.from({ length: workerCount }, () => new Worker(file, { execArgv: [] }))
  }

  async classify({ bricks, ...photo }: ClassificationTask): Promise<Classification[]> {
    const batches: Promise<Classification[]>[] = []
    for (let start = 0; start < bricks.length; start += batchSize)
      batches.push(
        this.#classifyBatch({ ...photo, bricks: bricks.slice(start, start + batchSize) }, bricks.length),
      )
    return (await Promise.all(batches)).flat()
  }

  /** `photoBrickCount`: number of bricks in the whole photo. */
  async #classifyBatch(task: ClassificationTask, photoBrickCount: number): Promise<Classification[]> {
    const worker =
      this.#idleWorkers.pop() ??
      (await new Promise<Worker>((start) => this.#queue.push({ photoBrickCount, start })))
    const result = await new Promise<Classification[] | Error>((resolve) => {
      worker.once('message', resolve)
      worker.postMessage(task)
    })
    const sizes = this.#queue.map((batch) => batch.photoBrickCount)
    const [next] = this.#queue.splice(this.#finishedBatches++ % 2 ? 0 : sizes.indexOf(Math.min(...sizes)), 1)
    if (next) next.start(worker)
    else this.#idleWorkers.push(worker)
    if (result instanceof Error) throw result
    return result
  }
}
