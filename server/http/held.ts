import type { IncomingMessage } from 'node:http'
import type { Sender } from '../queue'

const mostEverRead = 200 * 1024 * 1024

interface Share extends Sender {
  /** In bytes. */
  readonly size: number
  /** It still comes, or goes out: whoever sends or takes it may have fallen silent. */
  readonly isMoving: boolean
}

/** What requests hold in memory: their bodies until they are answered, then their answers until they are taken. */
export class Held {
  /** The request that has been silent longest comes first. */
  readonly #shares = new Map<IncomingMessage, Share>()
  readonly #sums = new Map<string, number>()

  /**
   * `most`: what one account may hold while it is alone; all together may hold three times as much. The more there is
   * held, the less each may: so there is always room for a newcomer.
   */
  constructor(private readonly most: number) {}

  /** null: it is too large. Then it is read to its end without being kept, as a client hears an answer only after that. */
  read(request: IncomingMessage, sender: Sender, limit: number): Promise<Buffer | null> {
    return new Promise((resolve, reject) => {
      // Filled as it comes: to put a large one together at its end would keep others waiting.
      let body: Buffer = Buffer.alloc(0)
      let size = 0
      request.on('data', (piece: Buffer) => {
        size += piece.length
        if (size > limit) body = Buffer.alloc(0)
        else {
          if (size > body.length) {
            // No more than what has come is worth: room for bodies that were only announced would take all the time.
            const whole = Math.min(limit, Number(request.headers['content-length']) || limit, 8 * size)
            const larger = Buffer.allocUnsafeSlow(whole)
            body.copy(larger)
            body = larger
          }
          piece.copy(body, size - piece.length)
        }
        this.hold(request, { ...sender, size: size <= limit ? size : 0, isMoving: true })
        if (size > mostEverRead) request.destroy()
      })
      request.on('end', () => {
        const share = this.#shares.get(request)
        if (share) this.#shares.set(request, { ...share, isMoving: false })
        resolve(size > limit ? null : body.subarray(0, size))
      })
      request.on('close', () => reject(new Error('The client went away')))
    })
  }

  /** In place of what the request has held before. */
  hold(request: IncomingMessage, share: Share): void {
    this.free(request)
    this.#shares.set(request, share)
    this.#add(share, share.size)
    while (this.#weigh(share) + this.#sum('') > 3 * this.most) {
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

  /** Of the address that holds most, and there of an account with more than a photo, what has been silent longest. */
  #findLargest(): IncomingMessage | undefined {
    let found: IncomingMessage | undefined
    let most = 0
    for (const [request, share] of this.#shares) {
      if (!share.isMoving || !share.size) continue
      const { address, account } = share
      const held = this.#sum(address) + Math.max(this.#sum(`${address} ${account}`), this.most / 16)
      if (held <= most) continue
      found = request
      most = held
    }
    return found
  }

  #weigh({ address, account }: Sender): number {
    return this.#sum(address) + this.#sum(`${address} ${account}`)
  }

  #sum(key: string): number {
    return this.#sums.get(key) ?? 0
  }

  #add({ address, account }: Sender, size: number): void {
    for (const key of ['', address, `${address} ${account}`]) {
      const sum = this.#sum(key) + size
      if (sum) this.#sums.set(key, sum)
      else this.#sums.delete(key)
    }
  }
}
