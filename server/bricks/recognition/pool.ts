import { Worker } from 'node:worker_threads'
import { UnreadablePhoto } from './photo'
import type { Tasks } from './tasks'
import type { Answer, Question } from './worker'

interface Job {
  readonly question: Question
  readonly end: (answer: Answer | Error) => void
}

const timeLimit = 30_000

/** Threads that do tasks one by one. They start when they are needed, and one that fails is replaced. */
export class Pool {
  readonly #size: number
  readonly #waiting: Job[] = []
  readonly #idle: Worker[] = []
  readonly #busy = new Map<Worker, Job>()
  #closed = false

  constructor(size: number) {
    this.#size = size
  }

  /** `next`: before all that waits, as it ends what has begun. */
  run<K extends keyof Tasks>(
    task: K,
    given: Parameters<Tasks[K]>[0],
    next = false,
  ): Promise<Awaited<ReturnType<Tasks[K]>>> {
    return new Promise((resolve, reject) => {
      const end: Job['end'] = (answer) => {
        if (answer instanceof Error) reject(answer)
        else if ('result' in answer) resolve(answer.result as Awaited<ReturnType<Tasks[K]>>)
        else reject(answer.unreadable ? new UnreadablePhoto(answer.failure) : new Error(answer.failure))
      }
      const job = { question: { task, given } as Question, end }
      if (next) this.#waiting.unshift(job)
      else this.#waiting.push(job)
      this.#startNext()
    })
  }

  async close(): Promise<void> {
    this.#closed = true
    const workers = [...this.#idle, ...this.#busy.keys()]
    for (const job of this.#waiting.splice(0)) job.end(new Error('The recogniser is closed'))
    await Promise.all(workers.map((worker) => worker.terminate()))
  }

  #startNext(): void {
    if (this.#closed) {
      for (const job of this.#waiting.splice(0)) job.end(new Error('The recogniser is closed'))
      return
    }
    if (this.#waiting.length === 0 || (this.#idle.length === 0 && this.#busy.size >= this.#size)) return
    const job = this.#waiting.shift()!
    const worker = this.#idle.pop() ?? this.#startWorker()
    worker.ref()
    const limit = setTimeout(() => void worker.terminate(), timeLimit)
    const end = (answer: Answer | Error) => {
      clearTimeout(limit)
      job.end(answer)
    }
    this.#busy.set(worker, { ...job, end })
    // oxlint-disable-next-line unicorn/require-post-message-target-origin -- threads have no origin
    worker.postMessage(job.question)
  }

  #startWorker(): Worker {
    const worker = new Worker(new URL('worker.mjs', import.meta.url), { execArgv: [] })
    let reason = new Error('Recognising took too long or was ended')
    worker.on('message', (answer: Answer) => {
      const job = this.#busy.get(worker)
      this.#busy.delete(worker)
      worker.unref() // an idle thread does not keep the process alive
      this.#idle.push(worker)
      job?.end(answer)
      this.#startNext()
    })
    worker.on('error', (error) => (reason = error instanceof Error ? error : new Error(String(error))))
    worker.on('exit', () => {
      const job = this.#busy.get(worker)
      this.#busy.delete(worker)
      const at = this.#idle.indexOf(worker)
      if (at >= 0) this.#idle.splice(at, 1)
      job?.end(reason)
      this.#startNext()
    })
    return worker
  }
}
