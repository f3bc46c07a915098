import { WorkerProcess } from '../worker-process'
import { badInput } from '../graphql/errors'
import { Queue, type Sender } from '../queue'

interface DecodedPhoto {
  /** A JPEG of our own. */
  readonly data: Buffer
  readonly info: { readonly width: number; readonly height: number }
}

/** In milliseconds: an honest photo takes less, even a large one on most computers, but some small ones take much more. */
const slowAfterMs = 3000

/**
 * Open what people send, each in a process of its own that may end of it. As each has one photo at a time, it is known
 * whose it was: that one is refused, and all others lose nothing.
 */
export class PhotoDecoders {
  /** As many as a `Queue` of one does at once. */
  readonly #decoders = [1, 2].map(
    () =>
      new WorkerProcess<string, DecodedPhoto>({
        file: new URL('decode-photo.js', import.meta.url),
        timeoutMs: 15_000,
      }),
  )
  readonly #idleDecoders = [...this.#decoders]
  readonly #queue = new Queue(1, Infinity, slowAfterMs)

  /** One is on its way. */
  warmUp(): void {
    this.#idleDecoders.at(-1)?.start()
  }

  async decode(file: string, sender: Sender): Promise<DecodedPhoto> {
    const photo = await this.#queue.run(sender, async () => {
      const decoder = this.#idleDecoders.pop()!
      return decoder.request(file).finally(() => this.#idleDecoders.push(decoder))
    })
    if (!photo) throw badInput('This file is not a photo')
    return photo
  }

  async close(): Promise<void> {
    await Promise.all(this.#decoders.map((decoder) => decoder.close()))
  }
}
