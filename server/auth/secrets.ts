import { createHash, randomBytes } from 'node:crypto'

/** Returns a secret that can't be guessed. The database contains only its hash. */
export function randomSecret(): string {
  return randomBytes(32).toString('base64url')
}

export function sha256(text: string): string {
  return createHash('sha256').update(text).digest('base64url')
}
