import type { LanguageCode } from './language'
import type { Database } from './store/database'
import type { WebPush } from './web-push'

/** A push message to one user. `data` holds the page that opens when the user taps the message. */
interface PushMessage {
  readonly notification: { readonly title: string; readonly body: string }
  readonly data: Readonly<Record<string, string>>
}

/** Creates the message in the language of the device. */
export type LocalisedMessage = (language: LanguageCode) => PushMessage

interface OpenPage {
  /** The account is stored instead of the user, because the user may change while the stream is open. */
  readonly account: string
  readonly language: LanguageCode
  /** Id that the browser has created for itself. */
  readonly deviceId: string
  readonly stream: ReadableStreamDefaultController<string>
}

const heartbeatMs = 25_000
const maxPagesPerUser = 10
/**
 * Browsers open at most six connections to a server, so streams for more pages would block other requests.
 */
const maxPagesPerDevice = 3

/**
 * Sends messages to open pages as server-sent events, without an external service, and to all devices through
 * `WebPush`.
 */
export class Push {
  readonly #pages = new Set<OpenPage>()
  readonly #heartbeatTimer = setInterval(() => this.#sendHeartbeats(), heartbeatMs).unref()

  constructor(
    private readonly db: Database,
    private readonly webPush: WebPush,
  ) {}

  openStream(
    userId: string,
    account: string,
    language: LanguageCode,
    deviceId: string,
  ): ReadableStream<Uint8Array> {
    const openPages = this.#pagesOf(userId)
    const pagesOfDevice = openPages.filter((other) => other.deviceId === deviceId)
    if (pagesOfDevice.length >= maxPagesPerDevice) this.#close(pagesOfDevice[0]!)
    else if (openPages.length >= maxPagesPerUser) this.#close(openPages[0]!)
    let page: OpenPage
    const stream = new ReadableStream<string>({
      start: (controller) => {
        page = { account, language, deviceId, stream: controller }
        this.#pages.add(page)
        controller.enqueue('retry: 3000\n\n')
      },
      cancel: () => {
        this.#pages.delete(page)
      },
    })
    return stream.pipeThrough(new TextEncoderStream())
  }

  send(userId: string, createMessage: LocalisedMessage): void {
    for (const { language, stream } of this.#pagesOf(userId))
      stream.enqueue(`data: ${JSON.stringify(createMessage(language))}\n\n`)
    // Also sent to devices with an open page, because its connection may be dead. The message still appears
    // only once: the page leaves showing it to the service worker.
    this.webPush.send(userId, createMessage)
  }

  /** Called when the user signs out or deletes the account. */
  closeStreamsOf(account: string): void {
    for (const page of this.#pages) if (page.account === account) this.#close(page)
  }

  close(): void {
    clearInterval(this.#heartbeatTimer)
    for (const page of this.#pages) this.#close(page)
  }

  #pagesOf(userId: string): OpenPage[] {
    const accounts = this.db.all<{ id: string }>('select id from accounts where user_id = ?', userId)
    const ids = new Set(accounts.map(({ id }) => id))
    return [...this.#pages].filter(({ account }) => ids.has(account))
  }

  #close(page: OpenPage): void {
    this.#pages.delete(page)
    page.stream.close()
  }

  /** Keeps the connections open, and reveals those whose client has disappeared. */
  #sendHeartbeats(): void {
    for (const { stream } of this.#pages) stream.enqueue(':\n\n')
  }
}
