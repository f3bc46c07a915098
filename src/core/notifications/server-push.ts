import * as v from 'valibot'
import type { AuthenticatedRestClient } from '../api/rest'
import { subscribeToPush, unsubscribeFromPush } from '../../platform/notifications'
import { textPreference, type Preferences } from '../storage/preferences'
import { wait } from '../wait'

const messageShape = v.object({
  notification: v.optional(v.object({ title: v.string(), body: v.string() })),
  data: v.optional(v.record(v.string(), v.string()), {}),
})

export type PushMessage = v.InferOutput<typeof messageShape>

/** What an outside service for push messages has to offer. */
export interface PushClient {
  /** What the server needs to reach this device, also while the app is closed. */
  getToken(): Promise<string>
  /** Whether the last token lets it do so; else messages come only to whoever listens. */
  readonly hasService: boolean
  /** No more messages to this device; gives what tells the server so. */
  giveUp(): Promise<string>
  /** Gives the function that ends the listening. */
  listen(onMessage: (message: PushMessage) => void): () => void
}

const devicePreference = textPreference('pushDeviceKey')
const shortestPause = 3_000
const longestPause = 60_000

/** Messages of our own server: on a line of their own while the app is open, else through the browser's push service. */
export class ServerPush implements PushClient {
  hasService = false

  constructor(
    private readonly rest: Pick<AuthenticatedRestClient, 'request'>,
    private readonly preferences: Preferences,
    private readonly language: () => string,
  ) {}

  async getToken(): Promise<string> {
    const address = await this.rest
      .request('/push/key')
      .then(async (response) => subscribeToPush(await response.text()))
      .catch(() => null)
    this.hasService = address !== null
    return JSON.stringify({ device: this.#device, language: this.language(), ...(address && { address }) })
  }

  async giveUp(): Promise<string> {
    await unsubscribeFromPush().catch(() => {})
    return JSON.stringify({ device: this.#device })
  }

  get #device(): string {
    const known = this.preferences.get(devicePreference)
    if (known) return known
    const name = crypto.randomUUID()
    this.preferences.set(devicePreference, name)
    return name
  }

  listen(onMessage: (message: PushMessage) => void): () => void {
    const end = new AbortController()
    void this.#keepListening(onMessage, end.signal)
    return () => end.abort()
  }

  async #keepListening(onMessage: (message: PushMessage) => void, signal: AbortSignal): Promise<void> {
    let pause = shortestPause
    while (!signal.aborted) {
      try {
        const response = await this.rest.request(`/push?lang=${this.language()}&device=${this.#device}`, {
          signal,
        })
        pause = shortestPause
        for await (const text of readEvents(response.body!)) {
          const message = v.safeParse(v.pipe(v.string(), v.parseJson(), messageShape), text)
          if (message.success && !signal.aborted) onMessage(message.output)
        }
      } catch {
        pause = Math.min(pause * 2, longestPause)
      }
      if (!signal.aborted) await wait(pause)
    }
  }
}

/** The texts of server-sent events. An `EventSource` would do, could it say who is asking. */
export async function* readEvents(stream: ReadableStream<Uint8Array>): AsyncGenerator<string> {
  const reader = stream.getReader()
  const decoder = new TextDecoder()
  let rest = ''
  for (;;) {
    const { done, value } = await reader.read()
    if (done) return
    const events = (rest + decoder.decode(value, { stream: true })).split('\n\n')
    rest = events.pop() ?? ''
    for (const event of events) {
      const lines = event.split('\n').filter((line) => line.startsWith('data:'))
      if (lines.length) yield lines.map((line) => line.slice(5).trimStart()).join('\n')
    }
  }
}
