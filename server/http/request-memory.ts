import type { IncomingMessage } from 'node:http'
import type { Sender } from '../queue'
import { defaultMaxBodyBytes } from './request'

const maxReadBytes = 200 * 1024 * 1024
/** Minimum average size of a chunk, in bytes. A client that sends single bytes would keep the server busy. */
const minAverageChunkBytes = 100
const maxSmallChunks = 1000
/** In milliseconds. A client that has been silent for this long no longer delays others. */
const stalledAfterMs = 1000
/** In milliseconds. Uploads too slow to finish within this time take no room from others. */
const maxUploadMs = 130_000
/** In milliseconds. After this time a body is read even if its address has no room left. */
const maxWaitMs = 50_000

interface Share {
  readonly address: string
  /** Address and account, as the key of `#sums`. */
  readonly account: string
  /** In bytes. */
  readonly size: number
  /** In bytes, including what has not arrived yet. */
  readonly expectedSize: number
  readonly since: number
  /** Time of the last data received or sent; Infinity while a complete body is being processed. */
  readonly movedAt: number
}

interface Waiting {
  readonly sender: Sender
  /** In bytes. */
  readonly size: number
  readonly since: number
  readonly enter: () => void
}

/**
 * Limits the memory that requests take: their bodies until the response is ready, then the response until the
 * client has received it.
 */
export class RequestMemory {
  /** Ordered by last activity, the longest silent request first. */
  readonly #shares = new Map<IncomingMessage, Share>()
  readonly #sums = new Map<string, number>()
  /** Requests whose body is not read yet, because their address is already sending too much. */
  readonly #waiting = new Map<IncomingMessage, Waiting>()
  #watching: NodeJS.Timeout | undefined

  /**
   * `most`: bytes that a single account may take while it is alone. All together may take three times as
   * much. The fuller the memory, the less each may take, so that there is always room for a new client.
   */
  constructor(private readonly maxAccountBytes: number) {}

  /**
   * Returns null if the body is larger than `limit`. It is still read to the end, but not kept: clients read
   * the response only after sending everything.
   */
  async readBody(request: IncomingMessage, sender: Sender, limit: number): Promise<Buffer | null> {
    const announced = Number(request.headers['content-length']) || 0
    let isKept = announced <= limit
    if (isKept && announced > defaultMaxBodyBytes)
      await new Promise<void>((enter) => {
        this.#waiting.set(request, { sender, size: announced, since: performance.now(), enter })
        this.#letIn()
      })
    return new Promise((resolve, reject) => {
      if (request.destroyed) throw new Error('The client went away')
      let body: Buffer[] = []
      let size = 0
      let pieces = 0
      request.on('data', (piece: Buffer) => {
        size += piece.length
        pieces++
        if (size > maxReadBytes || pieces > maxSmallChunks + size / minAverageChunkBytes) request.destroy()
        isKept &&= size <= limit
        if (!isKept) {
          body = []
          return this.release(request)
        }
        body.push(piece)
        this.setUsage(request, sender, size, Math.max(size, announced))
      })
      request.on('end', () => {
        const share = this.#shares.get(request)
        if (share) this.#shares.set(request, { ...share, movedAt: Infinity })
        resolve(isKept ? Buffer.concat(body) : null)
      })
      request.on('close', () => reject(new Error('The client went away')))
    })
  }

  /** Records how many bytes a request takes, replacing the previous value. Drops others if memory is full. */
  setUsage(request: IncomingMessage, sender: Sender, size: number, expectedSize = size): void {
    const now = performance.now()
    const since = this.#shares.get(request)?.since ?? now
    this.release(request)
    const { address } = sender
    const account = `${address} ${sender.account}`
    const share = { address, account, size, expectedSize, since, movedAt: now }
    this.#shares.set(request, share)
    this.#add(share, size)
    while (this.#sum(account) + this.#sum(address) + this.#sum('') > 3 * this.maxAccountBytes) {
      const silent = this.#findEvictionCandidate()
      if (!silent) return
      this.release(silent)
      silent.destroy()
    }
  }

  release(request: IncomingMessage): void {
    const share = this.#shares.get(request)
    if (!share) return
    this.#shares.delete(request)
    this.#add(share, -share.size)
  }

  /** Starts reading those waiting bodies for which their address has room. */
  #letIn(): void {
    const now = performance.now()
    const inside = new Map<string, number>()
    const add = (address: string, size: number) => inside.set(address, (inside.get(address) ?? 0) + size)
    for (const { address, size, expectedSize, since, movedAt } of this.#shares.values()) {
      const isSlow = size / expectedSize < (now - since - stalledAfterMs) / maxUploadMs
      if (now - movedAt < stalledAfterMs && !isSlow) add(address, expectedSize)
    }
    for (const [request, { sender, size, since, enter }] of this.#waiting) {
      const isFull = (inside.get(sender.address) ?? 0) + size > (4 / 3) * this.maxAccountBytes
      if (isFull && now - since < maxWaitMs && !request.destroyed) continue
      this.#waiting.delete(request)
      this.setUsage(request, sender, 0, size)
      add(sender.address, size)
      enter()
    }
    if (!this.#waiting.size) this.#watching = void clearInterval(this.#watching)
    // `setImmediate` lets a busy server read pending data first. Otherwise all clients would seem silent.
    else this.#watching ??= setInterval(() => setImmediate(() => this.#letIn()), 100)
  }

  /**
   * Returns the request to drop: the longest silent one of the address and account that take the most memory.
   * Small accounts count alike.
   */
  #findEvictionCandidate(): IncomingMessage | undefined {
    let found: IncomingMessage | undefined
    let most = 0
    for (const [request, { address, account, size, movedAt }] of this.#shares) {
      if (movedAt === Infinity || !size) continue
      const held = this.#sum(address) + Math.max(this.#sum(account), this.maxAccountBytes / 16)
      if (held <= most) continue
      found = request
      most = held
    }
    return found
  }

  #sum(key: string): number {
    return this.#sums.get(key) ?? 0
  }

  #add({ address, account }: Share, size: number): void {
    for (const key of ['', address, account]) {
      const sum = this.#sum(key) + size
      if (sum) this.#sums.set(key, sum)
      else this.#sums.delete(key)
    }
  }
}
