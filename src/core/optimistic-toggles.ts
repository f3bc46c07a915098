import { type Api, ApiError, loadStatusOf, throwUnlessApiError } from './api/api'
import type { EntityPatch } from './api/response-cache'
import type { Operation } from './api/operation'
import { StateHolder } from './state-holder'

interface OptimisticTogglesState {
  /**
   * Whether the value is on, by object id, such as the ids of liked posts. Contains the objects that the user
   * has tapped since the app started.
   */
  readonly values: Readonly<Record<string, boolean>>
}

/** `gone`: the tapped object no longer exists. */
export type ToggleOutcome = 'saved' | 'error' | 'gone'

/**
 * Returns the changed fields of the object for cached responses, such as a post's `is_liked` and
 * `like_count`. `isOn`: the new value, as the server has returned it.
 */
type CachePatchOf = (isOn: boolean | null | undefined) => EntityPatch

/** Toggles the value on the server and returns the new one. */
type SendToggle = (id: string, cachePatchOf: CachePatchOf) => Promise<boolean>

/**
 * Creates the function that toggles the value on the server. `readValue`: returns the new value from the
 * response. `onSaved`: called after each successful toggle.
 */
export function toggleMutation<Data, Variables>(
  api: Api,
  operation: Operation<Data, Variables>,
  variablesOf: (id: string) => Variables,
  readValue: (data: Data) => boolean | null | undefined,
  onSaved: (id: string) => void = () => {},
): SendToggle {
  return async (id, cachePatchOf) => {
    const cachePatch = (data: Data) => cachePatchOf(readValue(data))
    const isOn = readValue(await api.request(operation, variablesOf(id), { cachePatch }))
    if (typeof isOn !== 'boolean')
      throw new ApiError('The response does not contain the new value', 'refused')
    onSaved(id)
    return isOn
  }
}

/**
 * A value that the user turns on and off for many objects: likes, follows, saved ideas. All pages share one
 * instance, so a tap shows everywhere immediately, and is reverted everywhere if it can't be saved.
 */
export class OptimisticToggles extends StateHolder<OptimisticTogglesState> {
  /**
   * Pending taps, by object id. Each promise resolves with the server's value once all taps on the object are
   * processed.
   */
  readonly #pending = new Map<string, Promise<boolean>>()
  /** Number of finished taps. Lets `trackRequest` detect taps that finish while a request is pending. */
  #tapCount = 0
  /** Value of `#tapCount` after the last tap on an object, by object id. */
  readonly #lastTaps = new Map<string, number>()

  constructor(
    /** Name of the value in responses, such as `is_liked`. */
    readonly field: string,
    private readonly sendToggle: SendToggle,
  ) {
    super({ values: {} })
  }

  /**
   * `fallback`: the value that the server sent with the object, used until the user changes it. Views use
   * `useOptimisticToggle` instead of this method.
   */
  isOn(id: string, fallback: boolean): boolean {
    return this.state.values[id] ?? fallback
  }

  /**
   * Toggles the value. Taps on the same object are sent in order. `isOn`: the value that the user saw.
   * `relatedFieldsOf`: returns the fields that change together with the value, such as the number of likes,
   * to update cached responses.
   */
  async toggleValue(
    id: string,
    isOn: boolean,
    relatedFieldsOf: (isOn: boolean) => object = () => ({}),
  ): Promise<ToggleOutcome> {
    const cachePatchOf: CachePatchOf = (value) => ({
      id,
      ...(typeof value === 'boolean' && { [this.field]: value, ...relatedFieldsOf(value) }),
    })
    const previousValue = this.#pending.get(id) ?? Promise.resolve(isOn)
    const sent = previousValue.then(() => this.#toggleTo(!isOn, id, cachePatchOf))
    const savedValue = sent.catch(() => previousValue)
    this.#pending.set(id, savedValue)
    this.#setValue(id, !isOn)
    const value = await savedValue
    if (this.#pending.get(id) === savedValue) {
      this.#setValue(id, value)
      this.#pending.delete(id)
      this.#lastTaps.set(id, ++this.#tapCount)
    }
    return sent.then(
      () => 'saved',
      (error: unknown) => {
        throwUnlessApiError(error)
        return loadStatusOf(error)
      },
    )
  }

  /** Whether a tap is still being saved. */
  isPending(id: string): boolean {
    return this.#pending.has(id)
  }

  /**
   * Call this before a request, and the returned function for each value in the response, because another
   * device may have changed it. Updates only objects whose taps were all processed before the request.
   * Objects that were never tapped show the server's value anyway.
   */
  trackRequest(): (id: string, isOn: boolean) => void {
    const tapCount = this.#tapCount
    return (id, isOn) => {
      const lastTap = this.#lastTaps.get(id)
      if (lastTap !== undefined && lastTap <= tapCount && !this.#pending.has(id)) this.#setValue(id, isOn)
    }
  }

  /** Call this when the app switches to another user. */
  reset(): void {
    this.#pending.clear()
    this.#lastTaps.clear()
    this.emit({ values: {} })
  }

  /**
   * The server can only toggle. If the result isn't `wanted`, the response to an earlier tap may have been
   * lost, so this toggles a second time.
   */
  async #toggleTo(wanted: boolean, id: string, cachePatchOf: CachePatchOf): Promise<boolean> {
    const value = await this.sendToggle(id, cachePatchOf)
    return value === wanted ? value : this.sendToggle(id, cachePatchOf)
  }

  #setValue(id: string, isOn: boolean): void {
    this.emit({ values: { ...this.state.values, [id]: isOn } })
  }
}

/**
 * Updates all toggles, such as likes, from the response to any request. Call this before the request, and the
 * returned function with the response.
 */
export function syncTogglesFromResponse(toggles: readonly OptimisticToggles[]): (data: unknown) => void {
  const trackers = toggles.map((toggle) => [toggle.field, toggle.trackRequest()] as const)
  const visit = (value: unknown): void => {
    if (typeof value !== 'object' || !value) return
    const entity = value as Readonly<Record<string, unknown>>
    for (const [field, updateToggle] of trackers) {
      const isOn = entity[field]
      if (typeof entity.id === 'string' && typeof isOn === 'boolean') updateToggle(entity.id, isOn)
    }
    for (const child of Object.values(entity)) visit(child)
  }
  return visit
}
