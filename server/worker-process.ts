import { fork, type ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { basename } from 'node:path'
import { fileURLToPath } from 'node:url'

interface Options {
  /** The program to run, which calls `handleRequests` from `worker-process-child.js`. */
  readonly file: URL
  readonly parameters?: readonly string[]
  /** After this time without a response the process is killed. */
  readonly timeoutMs: number
  /** How long the idle process waits for the next request before it ends. */
  readonly idleTimeoutMs?: number
}

interface WorkerResponse<Result> {
  readonly id: number
  readonly result?: Result
  readonly error?: string
  readonly isLast: boolean
}

interface PendingRequest<Result> {
  readonly resolve: (result: Result | undefined) => void
  readonly reject: (error: Error) => void
}

/**
 * A child process for work that takes much memory or may crash. It starts on demand and is killed when idle,
 * because only then the system gets all its memory back.
 */
export class WorkerProcess<Request, Result> {
  readonly #pending = new Map<number, PendingRequest<Result>>()
  #process: ChildProcess | undefined
  #lastId = 0
  #endTimer: NodeJS.Timeout | undefined
  #isClosed = false

  constructor(private readonly options: Options) {}

  /**
   * Returns undefined if the process ends before it has responded. The next request then starts a new
   * process.
   */
  request(request: Request): Promise<Result | undefined> {
    return new Promise((resolve, reject) => {
      this.start()
      if (!this.#process) return resolve(undefined)
      const id = ++this.#lastId
      this.#pending.set(id, { resolve, reject })
      if (this.#pending.size === 1) this.#endLater()
      this.#process.send({ id, request })
    })
  }

  /** Starts the process in advance, so that the first request is faster. */
  start(): void {
    if (this.#isClosed) return
    this.#process ??= this.#fork()
    if (!this.#pending.size) this.#endLater()
  }

  /** Kills the process immediately, as it has nothing to save. */
  async close(): Promise<void> {
    this.#isClosed = true
    await this.#end()
  }

  #fork(): ChildProcess {
    const { file, parameters } = this.options
    const name = basename(fileURLToPath(file))
    const child = fork(name, parameters, {
      cwd: fileURLToPath(new URL('.', file)),
      execArgv: ['--expose-gc', ...(name.endsWith('.ts') ? ['--import', 'tsx'] : [])],
      serialization: 'advanced',
    })
    child.on('message', (message) => {
      if (child !== this.#process) return
      const { id, result, error, isLast } = message as unknown as WorkerResponse<Result>
      const { resolve, reject } = this.#pending.get(id)!
      this.#pending.delete(id)
      if (error) reject(new Error(error))
      else resolve(result)
      if (isLast) void this.#end()
      else this.#endLater()
    })
    child.on('error', (error) => this.#discard(child, error))
    child.on('exit', () => this.#discard(child))
    return child
  }

  #endLater(): void {
    clearTimeout(this.#endTimer)
    const { timeoutMs, idleTimeoutMs = 60_000 } = this.options
    const end = () => void this.#end()
    this.#endTimer = this.#pending.size ? setTimeout(end, timeoutMs) : setTimeout(end, idleTimeoutMs).unref()
  }

  async #end(): Promise<void> {
    const child = this.#process
    if (!child) return
    this.#discard(child)
    if (child.kill('SIGKILL')) await once(child, 'exit')
  }

  #discard(child: ChildProcess, error?: Error): void {
    if (child !== this.#process) return
    this.#process = undefined
    clearTimeout(this.#endTimer)
    for (const { resolve, reject } of this.#pending.values())
      if (error) reject(error)
      else resolve(undefined)
    this.#pending.clear()
  }
}
