import { WorkerProcess } from '../worker-process'
import { badInput } from '../graphql/errors'
import { Queue, type Sender } from '../queue'

interface DecodedPhoto {
  /** The photo, converted to JPEG. */
  readonly data: Buffer
  readonly info: { readonly width: number; readonly height: number }
}

/**
 * If decoding a photo takes longer than this, its sender's address counts as slow, see `Queue`. On most
 * computers even large photos take less time, but some small malicious files take much more.
 */
const slowAfterMs = 3000

/**
 * Decodes uploaded photos in child processes, because a malicious file may crash the decoder. Each process
 * handles one photo at a time, so only the sender of that file gets an error.
 */
export class PhotoDecoders {
  /**
   * Two decoders, because `#queue` may run a second task at the same time if it comes from another address.
   */
  readonly #decoders = [1, 2].map(
    () =>
      new WorkerProcess<string, DecodedPhoto>({
        file: new URL('decode-photo.js', import.meta.url),
        timeoutMs: 15_000,
      }),
  )
  readonly #idleDecoders = [...this.#decoders]
  readonly #queue = new Queue(1, Infinity, slowAfterMs)

  /** Starts a decoder in advance. Called when an upload begins. */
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
