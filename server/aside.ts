import { fork, type ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { basename } from 'node:path'
import { fileURLToPath } from 'node:url'

interface Options {
  /** The program: it calls `answer` of `aside-process.js`. */
  readonly file: URL
  readonly parameters?: readonly string[]
  /** In milliseconds without an answer: then it hangs. */
  readonly patience: number
  /** For how long after its last answer it waits for another question, in milliseconds. */
  readonly rest?: number
}

interface Said<Answer> {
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
 * A process beside the server's, for what takes much memory or may go wrong. It starts when it is needed and ends when
 * nobody has asked for a while: only so does the system get back all the memory.
 */
export class Aside<Question, Answer> {
  readonly #waiting = new Map<number, Waiting<Answer>>()
  #process: ChildProcess | undefined
  #asked = 0
  #ending: NodeJS.Timeout | undefined
  #isClosed = false

  constructor(private readonly options: Options) {}

  /** undefined: it has ended before it could answer. The next question starts it anew. */
  ask(question: Question): Promise<Answer | undefined> {
    return new Promise((resolve, reject) => {
      this.start()
      if (!this.#process) return resolve(undefined)
      const id = ++this.#asked
      this.#waiting.set(id, { resolve, reject })
      if (this.#waiting.size === 1) this.#endLater()
      this.#process.send({ id, question })
    })
  }

  /** Whoever knows that there will be a question saves the time that this takes. */
  start(): void {
    if (this.#isClosed) return
    this.#process ??= this.#fork()
    if (!this.#waiting.size) this.#endLater()
  }

  /** At once: there is nothing that it would have to put away. */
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
      const { id, answer, failure, isLast } = message as unknown as Said<Answer>
      const { resolve, reject } = this.#waiting.get(id)!
      this.#waiting.delete(id)
      if (failure) reject(new Error(failure))
      else resolve(answer)
      if (isLast) void this.#end()
      else this.#endLater()
    })
    started.on('error', (error) => this.#lose(started, error))
    started.on('exit', () => this.#lose(started))
    return started
  }

  #endLater(): void {
    clearTimeout(this.#ending)
    const { patience, rest = 60_000 } = this.options
    const end = () => void this.#end()
    this.#ending = this.#waiting.size ? setTimeout(end, patience) : setTimeout(end, rest).unref()
  }

  async #end(): Promise<void> {
    const ended = this.#process
    if (!ended) return
    this.#lose(ended)
    if (ended.kill('SIGKILL')) await once(ended, 'exit')
  }

  #lose(lost: ChildProcess, error?: Error): void {
    if (lost !== this.#process) return
    this.#process = undefined
    clearTimeout(this.#ending)
    for (const { resolve, reject } of this.#waiting.values())
      if (error) reject(error)
      else resolve(undefined)
    this.#waiting.clear()
  }
}
