import * as v from 'valibot'
import { HttpError } from './errors'

/** What is larger is kept only of those who are known. */
export const smallBody = 64 * 1024

export async function readJson<Schema extends v.GenericSchema>(
  request: Request,
  schema: Schema,
): Promise<v.InferOutput<Schema>> {
  const content: unknown = await request.json().catch(() => undefined)
  const result = v.safeParse(schema, content)
  if (!result.success) throw new HttpError(400, 'BAD_USER_INPUT', 'The request does not hold what it must')
  return result.output
}
