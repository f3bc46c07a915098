import type { IncomingMessage } from 'node:http'
import * as v from 'valibot'
import { HttpError } from './errors'

const mostEverRead = 200 * 1024 * 1024

/** null: it is too large. Then it is read to its end without being kept, as a client hears an answer only after that. */
export function readBody(request: IncomingMessage, limit: number): Promise<Buffer<ArrayBuffer> | null> {
  return new Promise((resolve, reject) => {
    let chunks: Buffer[] = []
    let size = 0
    request.on('data', (chunk: Buffer) => {
      size += chunk.length
      if (size <= limit) chunks.push(chunk)
      else chunks = []
      if (size > mostEverRead) request.destroy()
    })
    request.on('end', () => resolve(size > limit ? null : Buffer.concat(chunks)))
    request.on('close', () => reject(new Error('The client went away')))
  })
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
