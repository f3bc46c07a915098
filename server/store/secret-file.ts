import { existsSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { StartError } from '../start-error'

/** Returns a secret that is created at the first start and then reused. */
export function readOrCreateSecret(
  file: string,
  create: () => string | Buffer,
  isValid = (secret: Buffer) => secret.length > 0,
): Buffer {
  if (!existsSync(file)) writeSecret(file, create())
  const secret = readFileSync(file)
  // An empty key would be easy to guess.
  if (!isValid(secret))
    throw new StartError(
      `${file} is empty or incomplete, as a copy on a full disk may be. Delete only this file: the server then creates a new key, which phones accept automatically.`,
    )
  return secret
}

/**
 * Writes a file that only the server's own user can read. Renaming ensures that a crash or a power cut never
 * leaves an incomplete file.
 */
export function writeSecret(file: string, content: string | Buffer): void {
  writeFileSync(`${file}.new`, content, { mode: 0o600, flush: true })
  renameSync(`${file}.new`, file)
}
