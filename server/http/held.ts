import type { IncomingMessage } from 'node:http'
import type { Sender } from '../queue'
import { smallBody } from './incoming'

const mostEverRead = 200 * 1024 * 1024
/** In bytes, on average: who sends each byte by itself keeps the server busy. No network cuts so small. */
const smallestPiece = 100
const mostSmallPieces = 1000
/** In milliseconds: who sends nothing for so long keeps nobody else waiting. */
const silence = 1000
/** In milliseconds: whoever would take longer for their body keeps nobody else waiting either. */
const longestBody = 130_000
/** In milliseconds: after that a body is let in, however many come from its address. */
const longestWait = 50_000

interface Share {
  readonly address: string
  /** With its address. */
  readonly account: string
  /** In bytes. */
  readonly size: number
  /** With what is still to come. */
  readonly whole: number
  readonly since: number
  /** When something of it came or went last; Infinity while it is all there. */
  readonly movedAt: number
}

interface Waiting {
  readonly sender: Sender
  /** In bytes. */
  readonly size: number
  readonly since: number
  readonly enter: () => void
}

/** What requests hold in memory: their bodies until they are answered, then their answers until they are taken. */
export class Held {
  /** The request that has been silent longest comes first. */
  readonly #shares = new Map<IncomingMessage, Share>()
  readonly #sums = new Map<string, number>()
  /** A class sends its photos all at once: some stay with their phones until others are answered. */
  readonly #waiting = new Map<IncomingMessage, Waiting>()
  #watching: NodeJS.Timeout | undefined

  /**
   * `most`: what one account may hold while it is alone; all together may hold three times as much. The more there is
   * held, the less each may: so there is always room for a newcomer.
   */
  constructor(private readonly most: number) {}

  /** null: it is too large. Then it is read to its end without being kept, as a client hears an answer only after that. */
  async read(request: IncomingMessage, sender: Sender, limit: number): Promise<Buffer | null> {
    const announced = Number(request.headers['content-length']) || 0
    let isKept = announced <= limit
    if (isKept && announced > smallBody)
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
        if (size > mostEverRead || pieces > mostSmallPieces + size / smallestPiece) request.destroy()
        isKept &&= size <= limit
        if (!isKept) {
          body = []
          return this.free(request)
        }
        body.push(piece)
        this.hold(request, sender, size, Math.max(size, announced))
      })
      request.on('end', () => {
        const share = this.#shares.get(request)
        if (share) this.#shares.set(request, { ...share, movedAt: Infinity })
        resolve(isKept ? Buffer.concat(body) : null)
      })
      request.on('close', () => reject(new Error('The client went away')))
    })
  }

  /** In place of what the request has held before. */
  hold(request: IncomingMessage, sender: Sender, size: number, whole = size): void {
    const now = performance.now()
    const since = this.#shares.get(request)?.since ?? now
    this.free(request)
    const { address } = sender
    const account = `${address} ${sender.account}`
    const share = { address, account, size, whole, since, movedAt: now }
    this.#shares.set(request, share)
    this.#add(share, size)
    while (this.#sum(account) + this.#sum(address) + this.#sum('') > 3 * this.most) {
      const silent = this.#findLargest()
      if (!silent) return
      this.free(silent)
      silent.destroy()
    }
  }

  free(request: IncomingMessage): void {
    const share = this.#shares.get(request)
    if (!share) return
    this.#shares.delete(request)
    this.#add(share, -share.size)
  }

  /** Whom there is room for, among what comes from the same address. */
  #letIn(): void {
    const now = performance.now()
    const inside = new Map<string, number>()
    const add = (address: string, size: number) => inside.set(address, (inside.get(address) ?? 0) + size)
    for (const { address, size, whole, since, movedAt } of this.#shares.values()) {
      const isSlow = size / whole < (now - since - silence) / longestBody
      if (now - movedAt < silence && !isSlow) add(address, whole)
    }
    for (const [request, { sender, size, since, enter }] of this.#waiting) {
      const isFull = (inside.get(sender.address) ?? 0) + size > (4 / 3) * this.most
      if (isFull && now - since < longestWait && !request.destroyed) continue
      this.#waiting.delete(request)
      this.hold(request, sender, 0, size)
      add(sender.address, size)
      enter()
    }
    if (!this.#waiting.size) this.#watching = void clearInterval(this.#watching)
    // A busy server first reads what has come meanwhile: else all would seem silent.
    else this.#watching ??= setInterval(() => setImmediate(() => this.#letIn()), 100)
  }

  /** Of the address that holds most, and there of an account with more than a photo, what has been silent longest. */
  #findLargest(): IncomingMessage | undefined {
    let found: IncomingMessage | undefined
    let most = 0
    for (const [request, { address, account, size, movedAt }] of this.#shares) {
      if (movedAt === Infinity || !size) continue
      const held = this.#sum(address) + Math.max(this.#sum(account), this.most / 16)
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
