import { existsSync, readdirSync, rmSync, rmdirSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { StartError } from '../start-error'
import { Database } from './database'

/** What servers make in their data folder. The rest belongs to whoever put it there, the settings in `config` too. */
const made = [
  ...['', '-wal', '-shm', '-journal', '.lock'].map((end) => `server.db${end}`),
  ...['token.key', 'push-keys.json', 'certificate.pem'].flatMap((name) => [name, `${name}.new`]),
  ...['server.pid', 'pictures', 'aside', 'resized', 'logs'],
]

/** What only makes sense together with the tables. */
const belongings = [
  'token.key',
  'push-keys.json',
  ...['photos', 'scans'].map((name) => join('pictures', name)),
]

/** Without its tables a folder would be taken for a new one, and all that is in it for nobody's. */
export function mustBeWhole(folder: string): void {
  const file = join(folder, 'server.db')
  if (statSync(file, { throwIfNoEntry: false })?.size) return
  const found = belongings.find((name) => {
    const path = join(folder, name)
    return existsSync(path) && (!statSync(path).isDirectory() || readdirSync(path).length)
  })
  if (found)
    throw new StartError(
      `${file} is missing, though ${found} is there. Put server.db back. To begin anew without losing anything, rename the folder ${folder}.`,
    )
}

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
