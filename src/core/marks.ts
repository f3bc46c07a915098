import { type Api, ApiError, failedStatus, throwUnlessApiError } from './api/api'
import type { ChangedThing } from './api/kept-answers'
import type { Operation } from './api/operation'
import { StateHolder } from './state-holder'

interface MarksState {
  /** By object id. Contains only objects that were tapped since the app started. */
  readonly marks: Readonly<Record<string, boolean>>
}

/** `gone`: the tapped object no longer exists. */
export type TapOutcome = 'saved' | 'error' | 'gone'

/** Converts the mark in a response into the changed fields of the object. */
type ChangeOf = (isMarked: boolean | null | undefined) => ChangedThing

/** Toggles a mark on the server and returns the new value. */
type Toggle = (id: string, changeOf: ChangeOf) => Promise<boolean>

/** `read` extracts the new value from the response. `told` is called after each successful toggle. */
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
 * Marks that the user sets and removes: likes, follows, saved ideas. All pages share one instance, so a tap
 * shows everywhere immediately and is reverted everywhere if saving fails. Cached responses are updated too.
 */
export class Marks extends StateHolder<MarksState> {
  /** The value of each mark on the server after all pending taps, by object id. */
  readonly #saved = new Map<string, Promise<boolean>>()
  /** Number of completed taps, and for each object the number of its last tap. */
  #tapCount = 0
  readonly #lastTaps = new Map<string, number>()

  constructor(
    /** Name of the mark in responses, such as `is_liked`. */
    readonly field: string,
    private readonly toggle: Toggle,
  ) {
    super({ marks: {} })
  }

  /** `fallback`: the value in the response that contained the object. Views use `useMark` instead. */
  isMarked(id: string, fallback: boolean): boolean {
    return this.state.marks[id] ?? fallback
  }

  /**
   * Toggles a mark. Taps on the same object are sent in order. `isMarked`: the value that the user saw.
   * `also`: returns other fields that change with the mark.
   */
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

  /** Whether a tap is being saved: a change of the mark then comes from this device. */
  isBeingTapped(id: string): boolean {
    return this.#saved.has(id)
  }

  /**
   * Call this when sending a request, and the returned function for each mark in the response. Marks may have
   * changed on another device, but taps made after the request take precedence.
   */
  asked(): (id: string, isMarked: boolean) => void {
    const tapCount = this.#tapCount
    return (id, isMarked) => {
      const lastTap = this.#lastTaps.get(id)
      if (lastTap !== undefined && lastTap <= tapCount && !this.#saved.has(id)) this.#mark(id, isMarked)
    }
  }

  /** Called when the user changes. */
  forget(): void {
    this.#saved.clear()
    this.#lastTaps.clear()
    this.emit({ marks: {} })
  }

  /** The server can only toggle. After a lost response its value may be wrong, so it is toggled again. */
  async #toggledTo(wanted: boolean, id: string, changeOf: ChangeOf): Promise<boolean> {
    const now = await this.toggle(id, changeOf)
    return now === wanted ? now : this.toggle(id, changeOf)
  }

  #mark(id: string, isMarked: boolean): void {
    this.emit({ marks: { ...this.state.marks, [id]: isMarked } })
  }
}

/**
 * Updates the marks from every response, whichever page has sent the request. Call this before the request,
 * and the returned function with the response.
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
