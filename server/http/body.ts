import type { IncomingMessage } from 'node:http'
import * as v from 'valibot'
import { HttpError } from './errors'

export async function readBody(request: IncomingMessage, limit: number): Promise<Buffer<ArrayBuffer>> {
  const chunks: Buffer[] = []
  let size = 0
  for await (const chunk of request as AsyncIterable<Buffer>) {
    size += chunk.length
    if (size > limit) throw new HttpError(413, 'TOO_LARGE', 'The request is too large')
    chunks.push(chunk)
  }
  return Buffer.concat(chunks)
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
