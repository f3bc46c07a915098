import { fork, type ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { basename } from 'node:path'
import { fileURLToPath } from 'node:url'

interface Options {
  /** The program to run, which calls `answer` from `aside-process.js`. */
  readonly file: URL
  readonly parameters?: readonly string[]
  /** Timeout for a response, in milliseconds. After that the process is killed. */
  readonly timeoutMs: number
  /** How long the idle process waits for the next request, in milliseconds. */
  readonly idleTimeoutMs?: number
}

interface WorkerResponse<Answer> {
  readonly id: number
  readonly answer?: Answer
  readonly failure?: string
  readonly isLast: boolean
}

interface Waiting<Answer> {
  readonly resolve: (answer: Answer | undefined) => void
  readonly reject: (error: Error) => void
}

/**
 * A child process for work that takes much memory or may crash. Starts on demand and is killed when idle,
 * because only then does the system get all the memory back.
 */
export class WorkerProcess<Question, Answer> {
  readonly #waiting = new Map<number, Waiting<Answer>>()
  #process: ChildProcess | undefined
  #lastId = 0
  #ending: NodeJS.Timeout | undefined
  #isClosed = false

  constructor(private readonly options: Options) {}

  /** Returns undefined if the process ends before it has responded. The next request starts a new process. */
  request(question: Question): Promise<Answer | undefined> {
    return new Promise((resolve, reject) => {
      this.start()
      if (!this.#process) return resolve(undefined)
      const id = ++this.#lastId
      this.#waiting.set(id, { resolve, reject })
      if (this.#waiting.size === 1) this.#endLater()
      this.#process.send({ id, question })
    })
  }

  /** Starts the process before the first request, to save time later. */
  start(): void {
    if (this.#isClosed) return
    this.#process ??= this.#fork()
    if (!this.#waiting.size) this.#endLater()
  }

  /** Kills the process immediately, as it has nothing to save. */
  async close(): Promise<void> {
    this.#isClosed = true
    await this.#end()
  }

  #fork(): ChildProcess {
    const { file, parameters } = this.options
    const name = basename(fileURLToPath(file))
    const started = fork(name, parameters, {
      cwd: fileURLToPath(new URL('.', file)),
      execArgv: ['--expose-gc', ...(name.endsWith('.ts') ? ['--import', 'tsx'] : [])],
      serialization: 'advanced',
    })
    started.on('message', (message) => {
      if (started !== this.#process) return
      const { id, answer, failure, isLast } = message as unknown as WorkerResponse<Answer>
      const { resolve, reject } = this.#waiting.get(id)!
      this.#waiting.delete(id)
      if (failure) reject(new Error(failure))
      else resolve(answer)
      if (isLast) void this.#end()
      else this.#endLater()
    })
    started.on('error', (error) => this.#discard(started, error))
    started.on('exit', () => this.#discard(started))
    return started
  }

  #endLater(): void {
    clearTimeout(this.#ending)
    const { timeoutMs, idleTimeoutMs = 60_000 } = this.options
    const end = () => void this.#end()
    this.#ending = this.#waiting.size ? setTimeout(end, timeoutMs) : setTimeout(end, idleTimeoutMs).unref()
  }

  async #end(): Promise<void> {
    const ended = this.#process
    if (!ended) return
    this.#discard(ended)
    if (ended.kill('SIGKILL')) await once(ended, 'exit')
  }

  #discard(lost: ChildProcess, error?: Error): void {
    if (lost !== this.#process) return
    this.#process = undefined
    clearTimeout(this.#ending)
    for (const { resolve, reject } of this.#waiting.values())
      if (error) reject(error)
      else resolve(undefined)
    this.#waiting.clear()
  }
}
