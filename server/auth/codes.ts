import { createHash, randomBytes } from 'node:crypto'

/** Nobody guesses it. The data hold only its hash. */
export function newCode(): string {
  return randomBytes(32).toString('base64url')
}

export function hash(code: string): string {
  return createHash('sha256').update(code).digest('base64url')
}
