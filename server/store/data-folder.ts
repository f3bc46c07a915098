import { existsSync, lstatSync, readdirSync, rmSync, rmdirSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { StartError } from '../start-error'
import { Database } from './database'

const photoFolders = ['pictures', 'aside']

/** What servers make in their data folder. The rest belongs to whoever put it there, the settings in `config` too. */
const made = [
  ...['', '-wal', '-shm', '-journal', '.lock'].map((end) => `server.db${end}`),
  ...['token.key', 'push-keys.json', 'certificate.pem'].flatMap((name) => [name, `${name}.new`]),
  ...photoFolders.flatMap((name) => [join(name, 'photos'), join(name, 'scans')]),
  ...['server.pid', 'resized', 'logs'],
]

/** What only makes sense together with the tables. */
const belongings = [
  'token.key',
  'push-keys.json',
  ...['photos', 'scans'].map((name) => join('pictures', name)),
]

/** In bytes: a file of this size holds no tables yet. Those of a server that runs stand in its log at first. */
const onePage = 4096

/** Without its tables a folder would be taken for a new one, and all that is in it for nobody's. */
export function mustBeWhole(folder: string): void {
  const file = join(folder, 'server.db')
  const [size, logSize] = [file, `${file}-wal`].map((name) => statSync(name, { throwIfNoEntry: false })?.size)
  if (size && (size > onePage || logSize)) return
  const found = belongings.find((name) => {
    const path = join(folder, name)
    return existsSync(path) && (!statSync(path).isDirectory() || readdirSync(path).length)
  })
  if (found)
    throw new StartError(
      `${file} is ${size ? 'empty' : 'missing'}, though ${found} is there. Put server.db back. To begin anew without losing anything, rename the folder ${folder}.`,
    )
}

/** Removes all that the server keeps, unless it is running. Gives the names of what stays. */
export function removeData(folder: string): string[] {
  if (!existsSync(folder)) return []
  // DATA_DIR may name a folder of quite other things.
  if (!existsSync(join(folder, 'server.db')))
    throw new StartError(`No server keeps anything in ${folder}: there is no server.db.`)
  try {
    new Database(folder).close()
  } catch (error) {
    if (error instanceof StartError) throw error
    // It can't be read, which may well be why it shall go.
  }
  for (const name of made) rmSync(join(folder, name), { recursive: true, force: true })
  for (const name of photoFolders) removeEmpty(join(folder, name))
  removeEmpty(folder)
  return existsSync(folder) ? readdirSync(folder) : []
}

/** A link to another disk stays. */
function removeEmpty(folder: string): void {
  const isFolder = lstatSync(folder, { throwIfNoEntry: false })?.isDirectory()
  if (isFolder && !readdirSync(folder).length) rmdirSync(folder)
}
