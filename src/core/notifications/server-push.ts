import * as v from 'valibot'
import type { AuthenticatedRestClient } from '../api/rest'
import { subscribeToPush, unsubscribeFromPush } from '../../platform/notifications'
import { textPreference, type Preferences } from '../storage/preferences'
import { wait } from '../wait'

const messageSchema = v.object({
  notification: v.optional(v.object({ title: v.string(), body: v.string() })),
  data: v.optional(v.record(v.string(), v.string()), {}),
})

export type PushMessage = v.InferOutput<typeof messageSchema>

/** What an outside service for push messages has to offer. */
export interface PushClient {
  /** What the server needs to reach this device, also while the app is closed. */
  getToken(): Promise<string>
  /** Whether the last token lets it do so; else messages come only to whoever listens. */
  readonly hasSubscription: boolean
  /** No more messages to this device; gives what tells the server so. */
  unsubscribe(): Promise<string>
  /** Gives the function that ends the listening. */
  listen(onMessage: (message: PushMessage) => void): () => void
}

const deviceIdPreference = textPreference('pushDeviceKey')
const minRetryDelayMs = 3_000
const maxRetryDelayMs = 60_000

/** Messages of our own server: on a line of their own while the app is open, else through the browser's push service. */
export class ServerPush implements PushClient {
  hasSubscription = false

  constructor(
    private readonly rest: Pick<AuthenticatedRestClient, 'request'>,
    private readonly preferences: Preferences,
    private readonly language: () => string,
  ) {}

  async getToken(): Promise<string> {
    const subscription = await this.rest
      .request('/push/key')
      .then(async (response) => subscribeToPush(await response.text()))
      .catch(() => null)
    this.hasSubscription = subscription !== null
    return JSON.stringify({
      device: this.#deviceId,
      language: this.language(),
      ...(subscription && { address: subscription }),
    })
  }

  async unsubscribe(): Promise<string> {
    await unsubscribeFromPush().catch(() => {})
    return JSON.stringify({ device: this.#deviceId })
  }

  get #deviceId(): string {
    const stored = this.preferences.get(deviceIdPreference)
    if (stored) return stored
    const newId = crypto.randomUUID()
    this.preferences.set(deviceIdPreference, newId)
    return newId
  }

  listen(onMessage: (message: PushMessage) => void): () => void {
    const abortController = new AbortController()
    void this.#keepListening(onMessage, abortController.signal)
    return () => abortController.abort()
  }

  async #keepListening(onMessage: (message: PushMessage) => void, signal: AbortSignal): Promise<void> {
    let retryDelayMs = minRetryDelayMs
    while (!signal.aborted) {
      try {
        const response = await this.rest.request(`/push?lang=${this.language()}&device=${this.#deviceId}`, {
          signal,
        })
        retryDelayMs = minRetryDelayMs
        for await (const text of readServerSentEvents(response.body!)) {
          const message = v.safeParse(v.pipe(v.string(), v.parseJson(), messageSchema), text)
          if (message.success && !signal.aborted) onMessage(message.output)
        }
      } catch {
        retryDelayMs = Math.min(retryDelayMs * 2, maxRetryDelayMs)
      }
      if (!signal.aborted) await wait(retryDelayMs)
    }
  }
}

/** The texts of server-sent events. An `EventSource` would do, could it say who is asking. */
export async function* readServerSentEvents(stream: ReadableStream<Uint8Array>): AsyncGenerator<string> {
  const reader = stream.getReader()
  const decoder = new TextDecoder()
  let unfinished = ''
  for (;;) {
    const { done, value } = await reader.read()
    if (done) return
    const events = (unfinished + decoder.decode(value, { stream: true })).split('\n\n')
    unfinished = events.pop() ?? ''
    for (const event of events) {
      const lines = event.split('\n').filter((line) => line.startsWith('data:'))
      if (lines.length) yield lines.map((line) => line.slice(5).trimStart()).join('\n')
    }
  }
}
