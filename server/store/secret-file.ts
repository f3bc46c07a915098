import { existsSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { StartError } from '../start-error'

/** Something that is made at the first start and then kept. */
export function readOrCreateSecret(
  file: string,
  create: () => string | Buffer,
  isValid = (secret: Buffer) => secret.length > 0,
): Buffer {
  if (!existsSync(file)) writeSecret(file, create())
  const secret = readFileSync(file)
  // Anybody could guess an empty key.
  if (!isValid(secret))
    throw new StartError(
      `${file} is empty or incomplete, as a copy on a full disk may be. Delete only this file: the server then creates a new key, which phones accept automatically.`,
    )
  return secret
}

/** For the server's own user alone. Renaming keeps a crash or a power cut from leaving half of it. */
export function writeSecret(file: string, content: string | Buffer): void {
  writeFileSync(`${file}.new`, content, { mode: 0o600, flush: true })
  renameSync(`${file}.new`, file)
}
