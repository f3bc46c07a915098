import { isEqual } from './is-equal'

/**
 * The state of one screen, or of an app-wide service, and the methods that change it. It knows no React;
 * views read it with `useStateOf`.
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

  /** Calls `react` whenever this member of the state changes; gives the function that ends it. */
  on<Key extends keyof State>(key: Key, react: (now: State[Key], before: State[Key]) => void): () => void {
    return onChange(this, (state) => state[key], react)
  }

  /** Silent once closed, and when nothing changes. */
  protected emit(change: Partial<State>): void {
    if (this.#closed) return
    const keys = Object.keys(change) as (keyof State)[]
    if (keys.every((key) => isEqual(this.#state[key], change[key]))) return
    this.#state = { ...this.#state, ...change }
    for (const listener of [...this.#listeners]) listener()
  }

  /** What `open` of a route or a constructor has wired up is undone here. */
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
   * Drops answers that come too late. Each call takes the newest place; the function that it gives says whether
   * that still holds and the holder is still open:
   *
   *     const isNewest = this.#search()
   *     const found = await api.search(text)
   *     if (!isNewest()) return
   *
   * `this.#search.drop()`: nothing that is on its way is wanted any more.
   */
  protected newest() {
    let last = 0
    const take = () => {
      const mine = ++last
      return () => mine === last && !this.#closed
    }
    return Object.assign(take, { drop: () => void last++ })
  }
}

/** Like `on`, for whatever can be chosen from the state. */
export function onChange<State extends object, Part>(
  holder: StateHolder<State>,
  choose: (state: State) => Part,
  react: (now: Part, before: Part) => void,
): () => void {
  let before = choose(holder.state)
  return holder.subscribe(() => {
    const now = choose(holder.state)
    if (isEqual(now, before)) return
    const last = before
    before = now
    react(now, last)
  })
}
