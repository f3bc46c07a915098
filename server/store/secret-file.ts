import { existsSync, readFileSync, renameSync, writeFileSync } from 'node:fs'

/** Something that is made at the first start and then kept. */
export function keptSecret(file: string, make: () => string | Buffer): Buffer {
  if (!existsSync(file)) writeSecret(file, make())
  return readFileSync(file)
}

/** For the server's own user alone. Renaming keeps a crash from leaving half of it. */
export function writeSecret(file: string, content: string | Buffer): void {
  writeFileSync(`${file}.new`, content, { mode: 0o600 })
  renameSync(`${file}.new`, file)
}
