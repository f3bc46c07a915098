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

/** Interface of a push service, so that another one can replace `ServerPush`. */
export interface PushClient {
  /**
   * Returns the token with which the server can reach this device, also while the app is closed. Throws if
   * the server doesn't respond.
   */
  getToken(): Promise<string>
  /**
   * Whether the last token contains a push subscription. Otherwise, messages only arrive through `listen`.
   */
  readonly hasSubscription: boolean
  /** Stops push messages to this device. Returns the token that tells the server to send no more. */
  unsubscribe(): Promise<string>
  /** Receives messages until the returned function is called. */
  listen(onMessage: (message: PushMessage) => void): () => void
}

const deviceIdPreference = textPreference('pushDeviceKey')
const minRetryDelayMs = 3_000
const maxRetryDelayMs = 60_000

/**
 * Push messages from our own server: through the browser's push service and, while the app is open, through a
 * connection.
 */
export class ServerPush implements PushClient {
  hasSubscription = false

  constructor(
    private readonly rest: Pick<AuthenticatedRestClient, 'request'>,
    private readonly preferences: Preferences,
    private readonly language: () => string,
  ) {}

  async getToken(): Promise<string> {
    const key = await (await this.rest.request('/push/key')).text()
    const subscription = await subscribeToPush(key).catch(() => null)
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

/** Reads the data of server-sent events. The browser's own EventSource can't send the user's token. */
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
