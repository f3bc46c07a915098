import { type Api, ApiError, failedStatus, throwUnlessApiError } from './api/api'
import type { ChangedThing } from './api/kept-answers'
import type { Operation } from './api/operation'
import { StateHolder } from './state-holder'

interface MarksState {
  /** By id, only what was tapped since the start. */
  readonly marks: Readonly<Record<string, boolean>>
}

/** `gone`: what was tapped no longer exists. */
export type TapOutcome = 'saved' | 'error' | 'gone'

/** What the server has said of a mark, and what then holds of the marked thing. */
type ChangeOf = (isMarked: boolean | null | undefined) => ChangedThing

/** Asks the server to turn a mark over, and gives what holds now. */
type Toggle = (id: string, changeOf: ChangeOf) => Promise<boolean>

/** `read`: where the answer says what holds now. `told`: to be done once the server has said it. */
export function toggleOf<Answer, Variables>(
  api: Api,
  operation: Operation<Answer, Variables>,
  variables: (id: string) => Variables,
  read: (answer: Answer) => boolean | null | undefined,
  told: (id: string) => void = () => {},
): Toggle {
  return async (id, changeOf) => {
    const changed = (answer: Answer) => changeOf(read(answer))
    const isMarked = read(await api.request(operation, variables(id), { changed }))
    if (typeof isMarked !== 'boolean') throw new ApiError('The server did not say what holds now', 'refused')
    told(id)
    return isMarked
  }
}

/**
 * What the user has marked or unmarked: likes, follows, saved ideas. All pages read the same one, so a tap shows
 * everywhere at once; what could not be saved is taken back everywhere. Kept answers learn of it too.
 */
export class Marks extends StateHolder<MarksState> {
  /** What will hold once the taps are through that are still on their way. */
  readonly #saved = new Map<string, Promise<boolean>>()
  /** Of all that are through, and the last one of each id. */
  #tapCount = 0
  readonly #lastTaps = new Map<string, number>()

  constructor(
    /** Under which the server's answers tell it of a thing, such as `is_liked`. */
    readonly field: string,
    private readonly toggle: Toggle,
  ) {
    super({ marks: {} })
  }

  /** `fallback`: what the server said when it sent the thing. Views read it with `useMark`. */
  isMarked(id: string, fallback: boolean): boolean {
    return this.state.marks[id] ?? fallback
  }

  /** `isMarked`: what the user saw. `also`: what else changes with the mark. Taps reach the server in their order. */
  async tapped(
    id: string,
    isMarked: boolean,
    also: (isMarked: boolean) => object = () => ({}),
  ): Promise<TapOutcome> {
    const changeOf: ChangeOf = (now) => ({
      id,
      ...(typeof now === 'boolean' && { [this.field]: now, ...also(now) }),
    })
    const before = this.#saved.get(id) ?? Promise.resolve(isMarked)
    const answer = before.then(() => this.#toggledTo(!isMarked, id, changeOf))
    const saved = answer.catch(() => before)
    this.#saved.set(id, saved)
    this.#mark(id, !isMarked)
    const now = await saved
    if (this.#saved.get(id) === saved) {
      this.#mark(id, now)
      this.#saved.delete(id)
      this.#lastTaps.set(id, ++this.#tapCount)
    }
    return answer.then(
      () => 'saved',
      (error: unknown) => {
        throwUnlessApiError(error)
        return failedStatus(error)
      },
    )
  }

  /** Whether a change of the mark is the user's own, here and now. */
  isBeingTapped(id: string): boolean {
    return this.#saved.has(id)
  }

  /**
   * To be called when the server is asked for something. What it gives takes what the answer says is marked, which may
   * have changed on another device; a tap that is newer than the question holds.
   */
  asked(): (id: string, isMarked: boolean) => void {
    const tapCount = this.#tapCount
    return (id, isMarked) => {
      const lastTap = this.#lastTaps.get(id)
      if (lastTap !== undefined && lastTap <= tapCount && !this.#saved.has(id)) this.#mark(id, isMarked)
    }
  }

  /** Another user comes. */
  forget(): void {
    this.#saved.clear()
    this.#lastTaps.clear()
    this.emit({ marks: {} })
  }

  /** The server only turns it over, and has another mark than was shown when its last answer was lost on the way. */
  async #toggledTo(wanted: boolean, id: string, changeOf: ChangeOf): Promise<boolean> {
    const now = await this.toggle(id, changeOf)
    return now === wanted ? now : this.toggle(id, changeOf)
  }

  #mark(id: string, isMarked: boolean): void {
    this.emit({ marks: { ...this.state.marks, [id]: isMarked } })
  }
}

/**
 * Lets marks hear whatever the server says of them, no matter which page has asked. To be called with a question, and
 * what it gives with the answer.
 */
export function hearMarks(marks: readonly Marks[]): (answer: unknown) => void {
  const asked = marks.map((each) => [each.field, each.asked()] as const)
  const hear = (said: unknown): void => {
    if (typeof said !== 'object' || !said) return
    const thing = said as Readonly<Record<string, unknown>>
    for (const [field, take] of asked) {
      const isMarked = thing[field]
      if (typeof thing.id === 'string' && typeof isMarked === 'boolean') take(thing.id, isMarked)
    }
    for (const part of Object.values(thing)) hear(part)
  }
  return hear
}
