import { isEqual } from './is-equal'

/**
 * State of a screen or of an app-wide service, with the methods that change it. Doesn't depend on React:
 * views read the state with `useStateOf`.
 */
export abstract class StateHolder<State extends object> {
  #state: State
  #closed = false
  readonly #listeners = new Set<() => void>()
  readonly #cleanUps: (() => void)[] = []

  constructor(initial: State) {
    this.#state = initial
  }

  get state(): State {
    return this.#state
  }

  get isClosed(): boolean {
    return this.#closed
  }

  readonly subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener)
    return () => void this.#listeners.delete(listener)
  }

  /** Calls `listener` whenever this field of the state changes. Returns the unsubscribe function. */
  on<Key extends keyof State>(
    key: Key,
    listener: (value: State[Key], previous: State[Key]) => void,
  ): () => void {
    return onChange(this, (state) => state[key], listener)
  }

  /** Changes the state and notifies the listeners, unless all values are equal or the holder is closed. */
  protected emit(change: Partial<State>): void {
    if (this.#closed) return
    const keys = Object.keys(change) as (keyof State)[]
    if (keys.every((key) => isEqual(this.#state[key], change[key]))) return
    this.#state = { ...this.#state, ...change }
    for (const listener of [...this.#listeners]) listener()
  }

  /** Registers functions that run when the holder is closed, or immediately if it already is. */
  onClose(...cleanUps: readonly (() => void)[]): void {
    if (this.#closed) for (const cleanUp of cleanUps) cleanUp()
    else this.#cleanUps.push(...cleanUps)
  }

  close(): void {
    if (this.#closed) return
    this.#closed = true
    for (const cleanUp of this.#cleanUps.reverse()) cleanUp()
    this.#listeners.clear()
  }

  /**
   * Prevents race conditions between requests. Call the returned function before each request; it returns
   * another, which tells whether that request is still the latest one:
   *
   *     readonly #latestSearch = this.createLatestGuard()
   *
   *     const isLatest = this.#latestSearch()
   *     const found = await api.search(text)
   *     if (!isLatest()) return
   *
   * `this.#latestSearch.invalidate()` makes all pending requests outdated. So does closing the holder.
   */
  protected createLatestGuard() {
    let latestId = 0
    const start = () => {
      const id = ++latestId
      return () => id === latestId && !this.#closed
    }
    return Object.assign(start, { invalidate: () => void latestId++ })
  }
}

/** Like `StateHolder.on`, for any value that is derived from the state. */
export function onChange<State extends object, Part>(
  holder: StateHolder<State>,
  select: (state: State) => Part,
  listener: (value: Part, previous: Part) => void,
): () => void {
  let value = select(holder.state)
  return holder.subscribe(() => {
    const newValue = select(holder.state)
    if (isEqual(newValue, value)) return
    const previous = value
    value = newValue
    listener(newValue, previous)
  })
}
