import type { LanguageCode } from './language'
import type { Database } from './store/database'
import type { WebPush } from './web-push'

/** A push message to one user. `data` tells the app which page a tap opens. */
interface PushMessage {
  readonly notification: { readonly title: string; readonly body: string }
  readonly data: Readonly<Record<string, string>>
}

/** Creates the message in the language of the device. */
export type LocalisedMessage = (language: LanguageCode) => PushMessage

interface Device {
  /** The account instead of the user, who may change while the stream is open. */
  readonly account: string
  readonly language: LanguageCode
  /** Id that the browser has created for itself. */
  readonly name: string
  readonly stream: ReadableStreamDefaultController<string>
}

const heartbeatMs = 25_000
const maxDevicesPerUser = 10
/** Browsers open at most six connections to a server: streams for all pages would block other requests. */
const maxPagesPerDevice = 3

/**
 * Sends messages to open pages as server-sent events, without an external service. `WebPush` reaches the
 * devices whose app is closed.
 */
export class Push {
  readonly #devices = new Set<Device>()
  readonly #timer = setInterval(() => this.#beat(), heartbeatMs).unref()

  constructor(
    private readonly db: Database,
    private readonly webPush: WebPush,
  ) {}

  open(userId: string, account: string, language: LanguageCode, name: string): ReadableStream<Uint8Array> {
    const others = this.#devicesOf(userId)
    const pages = others.filter((other) => other.name === name)
    if (pages.length >= maxPagesPerDevice) this.#close(pages[0]!)
    else if (others.length >= maxDevicesPerUser) this.#close(others[0]!)
    let device: Device
    const stream = new ReadableStream<string>({
      start: (controller) => {
        device = { account, language, name, stream: controller }
        this.#devices.add(device)
        controller.enqueue('retry: 3000\n\n')
      },
      cancel: () => {
        this.#devices.delete(device)
      },
    })
    return stream.pipeThrough(new TextEncoderStream())
  }

  send(userId: string, write: LocalisedMessage): void {
    const open = this.#devicesOf(userId)
    for (const { language, stream } of open) stream.enqueue(`data: ${JSON.stringify(write(language))}\n\n`)
    this.webPush.send(userId, write, new Set(open.map(({ name }) => name)))
  }

  /** Called when the account is deleted, which includes signing out. */
  closeStreamsOf(account: string): void {
    for (const device of this.#devices) if (device.account === account) this.#close(device)
  }

  close(): void {
    clearInterval(this.#timer)
    for (const device of this.#devices) this.#close(device)
  }

  #devicesOf(userId: string): Device[] {
    const accounts = this.db.all<{ id: string }>('select id from accounts where user_id = ?', userId)
    const ids = new Set(accounts.map(({ id }) => id))
    return [...this.#devices].filter(({ account }) => ids.has(account))
  }

  #close(device: Device): void {
    this.#devices.delete(device)
    device.stream.close()
  }

  /** Keeps the connections open and detects dead ones. */
  #beat(): void {
    for (const { stream } of this.#devices) stream.enqueue(':\n\n')
  }
}
