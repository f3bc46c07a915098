import { wait } from '../wait'
import { isAnswered, type WhenOld } from './api'
import { addressOf, type KeptAnswers, type PartsChanges, type Question } from './kept-answers'

export interface Told<Data> {
  readonly data: Data
  /** The versions of the user's bricks that the response is based on. */
  readonly parts: PartsChanges
}

/** A slow request whose caller got a cached response instead. */
interface LateAnswer {
  readonly data: Promise<unknown>
  /** The value of `#changes` when the request was sent. */
  readonly changes: number
}

/** How long to wait for the server before returning a cached response, in milliseconds. */
const patience = { usual: 3000, away: 500 }

/** Returns the server's response, or a cached one if the server takes too long. */
export class Patience {
  #isLost = false
  /** Whether the server is unreachable, or was so slow that a cached response was returned. */
  #isSlow = false
  /** Callbacks that run when the server is back. */
  readonly #waiting = new Set<() => void>()
  /** Late responses, by the cache address of the request. */
  readonly #late = new Map<string, LateAnswer>()
  #changes = 0

  constructor(
    private readonly answers: Pick<KeptAnswers, 'read' | 'keep'>,
    private readonly isStill: (uid: string) => boolean,
  ) {}

  async answer<Data>(
    question: Question,
    whenOld: WhenOld | null,
    ask: () => Promise<Told<Data>>,
  ): Promise<Data> {
    const address = addressOf(question)
    const late = this.#late.get(address)
    if (late?.changes === this.#changes) return late.data as Promise<Data>

    const changes = this.#changes
    const data = ask().then((told) => {
      if (this.isStill(question.uid)) void this.answers.keep(question, told.data, told.parts)
      return told.data
    })
    if (!whenOld) return data
    const hasCome = data.then(() => true, isAnswered)
    if (await Promise.race([hasCome, wait(patience[this.#isSlow ? 'away' : 'usual'])])) return data
    const kept = await this.answers.read(question)
    if (!kept || !this.isStill(question.uid)) return data
    this.#isSlow = true
    whenOld(this.#comesLate(hasCome, address, { data, changes }))
    return kept as Data
  }

  /** Called after each request. `isIt`: whether the server was reached. */
  reached(isIt: boolean): void {
    const isBack = isIt && this.#isLost
    this.#isLost = this.#isSlow = !isIt
    // If the server was only slow, each caller is notified when its own response arrives.
    if (!isBack) return
    for (const tell of this.#waiting) tell()
    this.#waiting.clear()
  }

  /** Called before and after each mutation: pending responses may not include the change. */
  changing(): void {
    this.#changes++
  }

  /**
   * Resolves when the late response has arrived or the server is back. A request sent right then gets the
   * late response.
   */
  #comesLate(hasCome: Promise<boolean>, address: string, answer: LateAnswer): Promise<void> {
    return new Promise((resolve) => {
      this.#waiting.add(resolve)
      void hasCome.then((isIt) => {
        // During an outage, wait for `reached`, unless the server is already back.
        if (!isIt && this.#isLost) return
        if (isIt) {
          this.#late.set(address, answer)
          setTimeout(() => this.#late.delete(address))
        }
        this.#waiting.delete(resolve)
        resolve()
      })
    })
  }
}
