import type { IncomingMessage } from 'node:http'
import { setTimeout as wait } from 'node:timers/promises'
import { smallBody } from './body'

/** In milliseconds: who sends nothing for two of them keeps nobody else waiting. */
const silence = 500
/** In milliseconds: after that a body is let in, however many come from its address. */
const longestWait = 50_000

/**
 * A class sends its photos all at once, and from one address. Together they would not fit into the memory: some stay with
 * their phones until others are answered.
 */
export class Entrance {
  /** In bytes, by address. */
  readonly #inside = new Map<string, number>()

  /** `most`: how many bytes may be on their way from one address, or wait for their answer. */
  constructor(private readonly most: number) {}

  /** Before the body is read. Gives what to call when it was answered. */
  async enter(request: IncomingMessage, address: string, limit: number): Promise<() => void> {
    let size = Math.min(limit, Number(request.headers['content-length']) || 0)
    if (size <= smallBody) return () => {}
    const end = performance.now() + longestWait
    while (this.#sizeOf(address) + size > this.most && performance.now() < end && !request.destroyed)
      await wait(100)
    if (request.destroyed) throw new Error('The client went away')

    this.#add(address, size)
    const leave = () => {
      clearInterval(watching)
      this.#add(address, -size)
      size = 0
    }
    const { socket } = request
    let read = 0
    let silences = 0
    const watching = setInterval(() => {
      // One alone may be ours: a busy server has not read yet what has come.
      silences = request.complete || socket.bytesRead !== read ? 0 : silences + 1
      read = socket.bytesRead
      if (silences > 1) leave()
    }, silence)
    return leave
  }

  #sizeOf(address: string): number {
    return this.#inside.get(address) ?? 0
  }

  #add(address: string, size: number): void {
    const sum = this.#sizeOf(address) + size
    if (sum) this.#inside.set(address, sum)
    else this.#inside.delete(address)
  }
}
