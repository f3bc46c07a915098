import { failedStatus, throwUnlessApiError } from './api/api'
import { StateHolder } from './state-holder'

interface MarksState {
  /** By id, only what was tapped since the start. */
  readonly marks: Readonly<Record<string, boolean>>
}

/** `gone`: what was tapped no longer exists. */
export type TapOutcome = 'saved' | 'error' | 'gone'

/**
 * What the user has marked or unmarked: likes, follows, saved ideas. All pages read the same one, so a tap shows
 * everywhere at once; what could not be saved is taken back everywhere.
 */
export class Marks extends StateHolder<MarksState> {
  /** What will hold once the taps are through that are still on their way. */
  readonly #saved = new Map<string, Promise<boolean>>()

  /** `toggle` asks the server and gives what holds now. */
  constructor(private readonly toggle: (id: string) => Promise<boolean>) {
    super({ marks: {} })
  }

  /** `fallback`: what the server said when it sent the thing. Views read it with `useMark`. */
  isMarked(id: string, fallback: boolean): boolean {
    return this.state.marks[id] ?? fallback
  }

  /** `isMarked`: what the user saw. Taps reach the server in their order. */
  async tapped(id: string, isMarked: boolean): Promise<TapOutcome> {
    this.#mark(id, !isMarked)
    const before = this.#saved.get(id) ?? Promise.resolve(isMarked)
    const answer = before.then(() => this.#toggledTo(!isMarked, id))
    const saved = answer.catch(() => before)
    this.#saved.set(id, saved)
    const now = await saved
    if (this.#saved.get(id) === saved) {
      this.#saved.delete(id)
      this.#mark(id, now)
    }
    return answer.then(
      () => 'saved',
      (error: unknown) => {
        throwUnlessApiError(error)
        return failedStatus(error)
      },
    )
  }

  /**
   * The server has said anew what is marked, which may have changed on another device. Taps that are newer than the
   * question hold: `asked` is the state from before it.
   */
  heard(said: Iterable<readonly [id: string, isMarked: boolean]>, asked: MarksState): void {
    for (const [id, isMarked] of said)
      if (id in asked.marks && asked.marks[id] === this.state.marks[id] && !this.#saved.has(id))
        this.#mark(id, isMarked)
  }

  /** Another user comes. */
  forget(): void {
    this.#saved.clear()
    this.emit({ marks: {} })
  }

  /** The server only turns it over, and has another mark than was shown when its last answer was lost on the way. */
  async #toggledTo(wanted: boolean, id: string): Promise<boolean> {
    const now = await this.toggle(id)
    return now === wanted ? now : this.toggle(id)
  }

  #mark(id: string, isMarked: boolean): void {
    this.emit({ marks: { ...this.state.marks, [id]: isMarked } })
  }
}
