import { Aside } from '../aside'
import { badInput } from '../graphql/errors'
import { Queue, type Sender } from '../queue'

interface Opened {
  /** A JPEG of our own. */
  readonly data: Buffer
  readonly info: { readonly width: number; readonly height: number }
}

/** In milliseconds: an honest photo takes less, even a large one on most computers, but some small ones take much more. */
const long = 3000

/**
 * Open what people send, each in a process of its own that may end of it. As each has one photo at a time, it is known
 * whose it was: that one is refused, and all others lose nothing.
 */
export class Openers {
  /** As many as a `Queue` of one does at once. */
  readonly #all = [1, 2].map(
    () => new Aside<string, Opened>({ file: new URL('open.js', import.meta.url), patience: 15_000 }),
  )
  readonly #free = [...this.#all]
  readonly #queue = new Queue(1, Infinity, long)

  /** One is on its way. */
  expectPhoto(): void {
    this.#free.at(-1)?.start()
  }

  async open(file: string, sender: Sender): Promise<Opened> {
    const opened = await this.#queue.do(sender, async () => {
      const opener = this.#free.pop()!
      return opener.ask(file).finally(() => this.#free.push(opener))
    })
    if (!opened) throw badInput('This is no photo')
    return opened
  }

  async close(): Promise<void> {
    await Promise.all(this.#all.map((opener) => opener.close()))
  }
}
