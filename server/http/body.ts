import type { IncomingMessage } from 'node:http'
import * as v from 'valibot'
import { HttpError } from './errors'

const mostEverRead = 200 * 1024 * 1024
/** What is smaller is soon here, and of no use to whoever wants to fill the memory. */
export const smallBody = 64 * 1024

/** Of all requests that are not answered yet. */
export class Bodies {
  /** In bytes; the request that has been silent longest comes first. */
  readonly #sizes = new Map<IncomingMessage, number>()
  #held = 0

  constructor(private readonly most: number) {}

  /** null: it is too large. Then it is read to its end without being kept, as a client hears an answer only after that. */
  read(request: IncomingMessage, limit: number): Promise<Buffer<ArrayBuffer> | null> {
    return new Promise((resolve, reject) => {
      let pieces: Buffer[] = []
      let size = 0
      request.on('data', (piece: Buffer) => {
        size += piece.length
        if (size <= limit) pieces.push(piece)
        else pieces = []
        this.#hold(request, size <= limit ? size : 0)
        if (size > mostEverRead) request.destroy()
      })
      request.on('end', () => resolve(size > limit ? null : Buffer.concat(pieces)))
      request.on('close', () => reject(new Error('The client went away')))
    })
  }

  /** The request is answered. */
  free(request: IncomingMessage): void {
    this.#held -= this.#sizes.get(request) ?? 0
    this.#sizes.delete(request)
  }

  #hold(request: IncomingMessage, size: number): void {
    this.free(request)
    this.#sizes.set(request, size)
    this.#held += size
    for (const [silent, size] of this.#sizes) {
      if (this.#held <= this.most) return
      if (silent.complete || size <= smallBody) continue
      this.free(silent)
      silent.destroy()
    }
  }
}

export async function readJson<Schema extends v.GenericSchema>(
  request: Request,
  schema: Schema,
): Promise<v.InferOutput<Schema>> {
  const content: unknown = await request.json().catch(() => undefined)
  const result = v.safeParse(schema, content)
  if (!result.success) throw new HttpError(400, 'BAD_USER_INPUT', 'The request does not hold what it must')
  return result.output
}
