import { type Api, ApiError, loadStatusOf, throwUnlessApiError } from './api/api'
import type { EntityPatch } from './api/response-cache'
import type { Operation } from './api/operation'
import { StateHolder } from './state-holder'

interface OptimisticTogglesState {
  /** By object id. Contains only objects that were tapped since the app started. */
  readonly values: Readonly<Record<string, boolean>>
}

/** `gone`: the tapped object no longer exists. */
export type ToggleOutcome = 'saved' | 'error' | 'gone'

/** Converts the mark in a response into the changed fields of the object. */
type CachePatchOf = (isMarked: boolean | null | undefined) => EntityPatch

/** Toggles a mark on the server and returns the new value. */
type SendToggle = (id: string, changeOf: CachePatchOf) => Promise<boolean>

/** `read` extracts the new value from the response. `told` is called after each successful toggle. */
export function toggleMutation<Answer, Variables>(
  api: Api,
  operation: Operation<Answer, Variables>,
  variables: (id: string) => Variables,
  read: (answer: Answer) => boolean | null | undefined,
  onSaved: (id: string) => void = () => {},
): SendToggle {
  return async (id, changeOf) => {
    const cachePatch = (answer: Answer) => changeOf(read(answer))
    const isMarked = read(await api.request(operation, variables(id), { cachePatch }))
    if (typeof isMarked !== 'boolean') throw new ApiError('The server did not say what holds now', 'refused')
    onSaved(id)
    return isMarked
  }
}

/**
 * Marks that the user sets and removes: likes, follows, saved ideas. All pages share one instance, so a tap
 * shows everywhere immediately and is reverted everywhere if saving fails. Cached responses are updated too.
 */
export class OptimisticToggles extends StateHolder<OptimisticTogglesState> {
  /** The value of each mark on the server after all pending taps, by object id. */
  readonly #pending = new Map<string, Promise<boolean>>()
  /** Number of completed taps, and for each object the number of its last tap. */
  #tapCount = 0
  readonly #lastTaps = new Map<string, number>()

  constructor(
    /** Name of the mark in responses, such as `is_liked`. */
    readonly field: string,
    private readonly toggle: SendToggle,
  ) {
    super({ values: {} })
  }

  /** `fallback`: the value in the response that contained the object. Views use `useOptimisticToggle` instead. */
  isOn(id: string, fallback: boolean): boolean {
    return this.state.values[id] ?? fallback
  }

  /**
   * Toggles a mark. Taps on the same object are sent in order. `isOn`: the value that the user saw.
   * `relatedFieldsOf`: returns other fields that change with the mark.
   */
  async toggleValue(
    id: string,
    isOn: boolean,
    relatedFieldsOf: (isMarked: boolean) => object = () => ({}),
  ): Promise<ToggleOutcome> {
    const changeOf: CachePatchOf = (now) => ({
      id,
      ...(typeof now === 'boolean' && { [this.field]: now, ...relatedFieldsOf(now) }),
    })
    const before = this.#pending.get(id) ?? Promise.resolve(isOn)
    const answer = before.then(() => this.#toggledTo(!isOn, id, changeOf))
    const saved = answer.catch(() => before)
    this.#pending.set(id, saved)
    this.#setValue(id, !isOn)
    const now = await saved
    if (this.#pending.get(id) === saved) {
      this.#setValue(id, now)
      this.#pending.delete(id)
      this.#lastTaps.set(id, ++this.#tapCount)
    }
    return answer.then(
      () => 'saved',
      (error: unknown) => {
        throwUnlessApiError(error)
        return loadStatusOf(error)
      },
    )
  }

  /** Whether a tap is being saved: a change of the mark then comes from this device. */
  isPending(id: string): boolean {
    return this.#pending.has(id)
  }

  /**
   * Call this when sending a request, and the returned function for each mark in the response. Marks may have
   * changed on another device, but taps made after the request take precedence.
   */
  trackRequest(): (id: string, isMarked: boolean) => void {
    const tapCount = this.#tapCount
    return (id, isMarked) => {
      const lastTap = this.#lastTaps.get(id)
      if (lastTap !== undefined && lastTap <= tapCount && !this.#pending.has(id)) this.#setValue(id, isMarked)
    }
  }

  /** Called when the user changes. */
  reset(): void {
    this.#pending.clear()
    this.#lastTaps.clear()
    this.emit({ values: {} })
  }

  /** The server can only toggle. After a lost response its value may be wrong, so it is toggled again. */
  async #toggledTo(wanted: boolean, id: string, changeOf: CachePatchOf): Promise<boolean> {
    const now = await this.toggle(id, changeOf)
    return now === wanted ? now : this.toggle(id, changeOf)
  }

  #setValue(id: string, isMarked: boolean): void {
    this.emit({ values: { ...this.state.values, [id]: isMarked } })
  }
}

/**
 * Updates the marks from every response, whichever page has sent the request. Call this before the request,
 * and the returned function with the response.
 */
export function syncTogglesFromResponse(marks: readonly OptimisticToggles[]): (answer: unknown) => void {
  const asked = marks.map((each) => [each.field, each.trackRequest()] as const)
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
