import { existsSync, readdirSync, rmSync, rmdirSync } from 'node:fs'
import { join } from 'node:path'
import { StartError } from '../start-error'
import { Database } from './database'

/** What servers make in their data folder. The rest belongs to whoever put it there, the settings in `config` too. */
const made = [
  ...['', '-wal', '-shm', '-journal', '.lock'].map((end) => `server.db${end}`),
  ...['token.key', 'push-keys.json', 'certificate.pem'].flatMap((name) => [name, `${name}.new`]),
  ...['server.pid', 'pictures', 'resized', 'logs'],
]

/** Removes all that the server keeps, unless it is running. Gives the names of what stays. */
export function removeData(folder: string): string[] {
  if (!existsSync(folder)) return []
  try {
    new Database(folder).close()
  } catch (error) {
    if (error instanceof StartError) throw error
    // It can't be read, which may well be why it shall go.
  }
  for (const name of made) rmSync(join(folder, name), { recursive: true, force: true })
  const left = readdirSync(folder)
  if (!left.length) rmdirSync(folder)
  return left
}
