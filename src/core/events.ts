/**
 * Events that features send each other, with their payloads. Each feature declares its own next to the code
 * that sends them:
 *
 *     declare module '../../core/events' {
 *       interface AppEvents { PartsChanged: { scanId?: string } }
 *     }
 */
export interface AppEvents {
  /** Reload what the server sends in the app's language, such as ideas. */
  LanguageChanged: object
}

type Listener<Payload> = (payload: Payload) => void

export class AppEventBus {
  readonly #listeners = new Map<keyof AppEvents, Set<Listener<never>>>()

  send<Name extends keyof AppEvents>(name: Name, payload: AppEvents[Name]): void {
    for (const listener of [...(this.#listeners.get(name) ?? [])])
      (listener as Listener<AppEvents[Name]>)(payload)
  }

  /** Returns the unsubscribe function, to be passed to `holder.onClose(…)`. */
  on<Name extends keyof AppEvents>(name: Name, listener: Listener<AppEvents[Name]>): () => void {
    const listeners = this.#listeners.get(name) ?? new Set()
    this.#listeners.set(name, listeners.add(listener))
    return () => void listeners.delete(listener)
  }
}
