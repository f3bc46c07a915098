import { createHash, randomBytes } from 'node:crypto'

/** Nobody guesses it. The data hold only its hash. */
export function randomSecret(): string {
  return randomBytes(32).toString('base64url')
}

export function sha256(code: string): string {
  return createHash('sha256').update(code).digest('base64url')
}
