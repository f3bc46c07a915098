import { wait } from '../wait'
import { isAnswered, type WhenOld } from './api'
import { addressOf, type KeptAnswers, type PartsChanges, type Question } from './kept-answers'

export interface Told<Data> {
  readonly data: Data
  /** Which of the user's bricks the server knew of. */
  readonly parts: PartsChanges
}

/** What was asked, and is or was on its way while the last answer had to do. */
interface LateAnswer {
  readonly data: Promise<unknown>
  /** How often the user had changed something before it was asked. */
  readonly changes: number
}

/** In milliseconds: so long an answer is waited for when the last one would do. */
const patience = { usual: 3000, away: 500 }

/** Waits for the server's answer, or gives the last one to whoever would wait too long. */
export class Patience {
  #isLost = false
  /** The server is lost, or the last answer had to do. */
  #isSlow = false
  /** Told when the server is back. */
  readonly #waiting = new Set<() => void>()
  /** By the address of the question. */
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

  /** Called after each request: was the server reached? */
  reached(isIt: boolean): void {
    const isBack = isIt && this.#isLost
    this.#isLost = this.#isSlow = !isIt
    // While it is only slow, each question waits for its own answer.
    if (!isBack) return
    for (const tell of this.#waiting) tell()
    this.#waiting.clear()
  }

  /** The user changes something: answers that are on their way may not know it. */
  changing(): void {
    this.#changes++
  }

  /** Resolved when it pays to ask again. Who does so at once is given the answer that has come late. */
  #comesLate(hasCome: Promise<boolean>, address: string, answer: LateAnswer): Promise<void> {
    return new Promise((resolve) => {
      this.#waiting.add(resolve)
      void hasCome.then((isIt) => {
        // The server may be back already.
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
