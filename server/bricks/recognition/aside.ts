import { fork } from 'node:child_process'
import { once } from 'node:events'
import { fileURLToPath } from 'node:url'
import { Queue, type Sender } from '../../queue'
import type { FoundPiece } from './index'
import { UnreadablePhoto } from './photo'
import type { Answer, Question } from './process'

/** Photos beyond would be looked at when those who sent them have long given up. */
const mostWaiting = 36
/** While pieces of one photo are named, those of the next are found. */
const atOnce = 2
/** In milliseconds without an answer. A photo takes a second or two, and more when the whole machine is busy. */
const patience = 60_000

/** The process that recognises, seen from the server's. */
export class Aside {
  readonly #process
  readonly #queue = new Queue(atOnce, mostWaiting)
  readonly #waiting = new Map<number, (answer: Answer) => void>()
  #asked = 0
  #isAlive = true
  #ending: NodeJS.Timeout | undefined

  /** `rest`: for how long after its last photo it waits for another, in milliseconds. */
  constructor(
    workers: number,
    private readonly rest: number,
  ) {
    this.#process = fork('process.ts', [String(workers)], {
      cwd: fileURLToPath(new URL('.', import.meta.url)),
      execArgv: ['--import', 'tsx', '--expose-gc'],
      serialization: 'advanced',
    })
    this.#process.on('message', (message) => {
      const { id, answer } = message as unknown as { id: number; answer: Answer }
      this.#waiting.get(id)?.(answer)
      this.#waiting.delete(id)
      this.#endLater()
    })
    this.#process.on('error', (error) => this.#lose(error.message))
    this.#process.on('exit', () => this.#lose('Recognising was ended'))
  }

  get isAlive(): boolean {
    return this.#isAlive
  }

  ask(question: Question, sender: Sender): Promise<FoundPiece[]> {
    return this.#queue.do(sender, () => this.#send(question))
  }

  /** At once: there is nothing that it would have to put away. */
  async end(): Promise<void> {
    this.#isAlive = false
    if (this.#process.kill('SIGKILL')) await once(this.#process, 'exit')
  }

  #send(question: Question): Promise<FoundPiece[]> {
    return new Promise((resolve, reject) => {
      if (!this.#isAlive) return reject(new Error('Recognising was ended'))
      const id = ++this.#asked
      this.#waiting.set(id, (answer) => {
        if ('found' in answer) resolve(answer.found)
        else reject(answer.unreadable ? new UnreadablePhoto(answer.failure) : new Error(answer.failure))
      })
      if (this.#waiting.size === 1) this.#endLater()
      this.#process.send({ id, question })
    })
  }

  /** When it has rested or hung for long. The next photo starts a new one. */
  #endLater(): void {
    clearTimeout(this.#ending)
    const end = () => void this.end()
    this.#ending = this.#waiting.size ? setTimeout(end, patience) : setTimeout(end, this.rest).unref()
  }

  #lose(failure: string): void {
    this.#isAlive = false
    clearTimeout(this.#ending)
    for (const answer of this.#waiting.values()) answer({ failure, unreadable: false })
    this.#waiting.clear()
  }
}
