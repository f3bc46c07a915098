/**
 * Events that cross features, by name, with what they carry. A feature adds its own beside the code that sends them:
 *
 *     declare module '../../core/events' {
 *       interface AppEvents { PartsChanged: { scanId?: string } }
 *     }
 */
export interface AppEvents {
  /** The server tells ideas in the language of the app: what is there comes anew. */
  LanguageChanged: object
}

type Listener<Payload> = (payload: Payload) => void

export class AppEventBus {
  readonly #listeners = new Map<keyof AppEvents, Set<Listener<never>>>()

  send<Name extends keyof AppEvents>(name: Name, payload: AppEvents[Name]): void {
    for (const listener of [...(this.#listeners.get(name) ?? [])])
      (listener as Listener<AppEvents[Name]>)(payload)
  }

  /** Gives the function that ends the listening, made for `holder.onClose(…)`. */
  on<Name extends keyof AppEvents>(name: Name, listener: Listener<AppEvents[Name]>): () => void {
    const listeners = this.#listeners.get(name) ?? new Set()
    this.#listeners.set(name, listeners.add(listener))
    return () => void listeners.delete(listener)
  }
}
