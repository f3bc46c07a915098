import type { IncomingMessage } from 'node:http'
import type { Sender } from '../queue'
import { defaultMaxBodyBytes } from './request'

/** Clients that send more in a single request are disconnected. */
const maxReadBytes = 200 * 1024 * 1024
/** Clients with smaller chunks on average are disconnected: single bytes would keep the server busy. */
const minAverageChunkBytes = 100
/** `minAverageChunkBytes` doesn't apply to uploads with fewer chunks than this. */
const maxSmallChunks = 1000
/** After this time without new data, an upload no longer makes others from the same address wait. */
const stalledAfterMs = 1000
/**
 * An upload that will take longer than this at its current speed doesn't make others from its address wait.
 */
const maxBlockingUploadMs = 130_000
/** Maximum time that an upload waits for others from the same address. */
const maxWaitMs = 50_000

interface MemoryUsage {
  readonly address: string
  /** Address and account, as a key of `#totals`. */
  readonly account: string
  readonly bytes: number
  /** Including the bytes that have not arrived yet. */
  readonly expectedBytes: number
  readonly startedAt: number
  /** Time of the last data received or sent; Infinity while a complete body is being processed. */
  readonly lastActivityAt: number
}

interface WaitingBody {
  readonly sender: Sender
  readonly bytes: number
  readonly waitingSince: number
  readonly startReading: () => void
}

/**
 * Limits the memory that requests take: first for their body, then for the response until the client has
 * received it.
 */
export class RequestMemory {
  /** Sorted by last activity, the least recent one first. `#findEvictionCandidate` relies on this order. */
  readonly #usages = new Map<IncomingMessage, MemoryUsage>()
  readonly #totals = new Map<string, number>()
  /**
   * Requests whose body is not read yet, because other uploads from the same address take too much memory.
   */
  readonly #waiting = new Map<IncomingMessage, WaitingBody>()
  #checkTimer: NodeJS.Timeout | undefined

  /**
   * `maxAccountBytes`: memory that an account may take while no other account takes any. All accounts
   * together may take three times as much. The fuller the memory, the less each account may take, so that
   * there is always room for a new client.
   */
  constructor(private readonly maxAccountBytes: number) {}

  /**
   * Returns null if the body is larger than `maxBytes`. Such a body is read to its end and discarded, because
   * clients read the response only after sending everything.
   */
  async readBody(request: IncomingMessage, sender: Sender, maxBytes: number): Promise<Buffer | null> {
    const announcedBytes = Number(request.headers['content-length']) || 0
    let isAccepted = announcedBytes <= maxBytes
    if (isAccepted && announcedBytes > defaultMaxBodyBytes)
      await new Promise<void>((startReading) => {
        this.#waiting.set(request, {
          sender,
          bytes: announcedBytes,
          waitingSince: performance.now(),
          startReading,
        })
        this.#startWaitingBodies()
      })
    return new Promise((resolve, reject) => {
      if (request.destroyed) throw new Error('The client has disconnected')
      let body: Buffer[] = []
      let bytes = 0
      let chunkCount = 0
      request.on('data', (chunk: Buffer) => {
        bytes += chunk.length
        chunkCount++
        if (bytes > maxReadBytes || chunkCount > maxSmallChunks + bytes / minAverageChunkBytes)
          request.destroy()
        isAccepted &&= bytes <= maxBytes
        if (!isAccepted) {
          body = []
          return this.release(request)
        }
        body.push(chunk)
        this.setUsage(request, sender, bytes, Math.max(bytes, announcedBytes))
      })
      request.on('end', () => {
        const usage = this.#usages.get(request)
        if (usage) this.#usages.set(request, { ...usage, lastActivityAt: Infinity })
        resolve(isAccepted ? Buffer.concat(body) : null)
      })
      request.on('close', () => reject(new Error('The client has disconnected')))
    })
  }

  /**
   * Records how many bytes a request takes, replacing the previous value. Disconnects other clients if the
   * memory is full.
   */
  setUsage(request: IncomingMessage, sender: Sender, bytes: number, expectedBytes = bytes): void {
    const now = performance.now()
    const startedAt = this.#usages.get(request)?.startedAt ?? now
    this.release(request)
    const { address } = sender
    const account = `${address} ${sender.account}`
    const usage = { address, account, bytes, expectedBytes, startedAt, lastActivityAt: now }
    this.#usages.set(request, usage)
    this.#add(usage, bytes)
    while (this.#totalOf(account) + this.#totalOf(address) + this.#totalOf('') > 3 * this.maxAccountBytes) {
      const evicted = this.#findEvictionCandidate()
      if (!evicted) return
      this.release(evicted)
      // Once its body has been read, destroying the request itself would leave the connection open.
      evicted.socket.destroy()
    }
  }

  release(request: IncomingMessage): void {
    const usage = this.#usages.get(request)
    if (!usage) return
    this.#usages.delete(request)
    this.#add(usage, -usage.bytes)
  }

  /**
   * Starts reading each waiting body for which there is enough memory, or which has waited for `maxWaitMs`.
   */
  #startWaitingBodies(): void {
    const now = performance.now()
    const incomingBytes = new Map<string, number>()
    const addIncoming = (address: string, bytes: number) =>
      incomingBytes.set(address, (incomingBytes.get(address) ?? 0) + bytes)
    for (const { address, bytes, expectedBytes, startedAt, lastActivityAt } of this.#usages.values()) {
      const isSlow = bytes / expectedBytes < (now - startedAt - stalledAfterMs) / maxBlockingUploadMs
      if (now - lastActivityAt < stalledAfterMs && !isSlow) addIncoming(address, expectedBytes)
    }
    for (const [request, { sender, bytes, waitingSince, startReading }] of this.#waiting) {
      const isFull = (incomingBytes.get(sender.address) ?? 0) + bytes > (4 / 3) * this.maxAccountBytes
      if (isFull && now - waitingSince < maxWaitMs && !request.destroyed) continue
      this.#waiting.delete(request)
      this.setUsage(request, sender, 0, bytes)
      addIncoming(sender.address, bytes)
      startReading()
    }
    if (!this.#waiting.size) this.#checkTimer = void clearInterval(this.#checkTimer)
    // `setImmediate` lets a busy server first read the data that has already arrived. Otherwise all clients
    // would seem to have stopped sending.
    else this.#checkTimer ??= setInterval(() => setImmediate(() => this.#startWaitingBodies()), 100)
  }

  /**
   * Returns the request to disconnect. Of all requests from the address and account that take the most
   * memory, this is the one that has been inactive for longest. Accounts that take less than a sixteenth of
   * `maxAccountBytes` count as equal.
   */
  #findEvictionCandidate(): IncomingMessage | undefined {
    let candidate: IncomingMessage | undefined
    let maxUsage = 0
    for (const [request, { address, account, bytes, lastActivityAt }] of this.#usages) {
      if (lastActivityAt === Infinity || !bytes) continue
      const usage = this.#totalOf(address) + Math.max(this.#totalOf(account), this.maxAccountBytes / 16)
      if (usage <= maxUsage) continue
      candidate = request
      maxUsage = usage
    }
    return candidate
  }

  #totalOf(key: string): number {
    return this.#totals.get(key) ?? 0
  }

  #add({ address, account }: MemoryUsage, bytes: number): void {
    for (const key of ['', address, account]) {
      const total = this.#totalOf(key) + bytes
      if (total) this.#totals.set(key, total)
      else this.#totals.delete(key)
    }
  }
}
