import {
  accessSync,
  constants,
  existsSync,
  lstatSync,
  readdirSync,
  rmSync,
  rmdirSync,
  statSync,
} from 'node:fs'
import { join } from 'node:path'
import { StartError } from '../start-error'
import { Database } from './database'

const photos = ['pictures/photos', 'pictures/scans']
const keys = ['token.key', 'push-keys.json']

/** What the server makes in its data folder. The rest belongs to whoever put it there, the settings in `config` too. */
const folders = [...photos, 'aside/photos', 'aside/scans', 'resized', 'logs']
const files = ['server.db', 'server.db-wal', ...keys, 'certificate.pem']
/** What is left of a write that was broken off. */
const remains = [
  ...[...keys, 'certificate.pem'].map((name) => `${name}.new`),
  ...['server.db-shm', 'server.db-journal'],
]

/** In bytes: a file of this size holds no tables yet. Those of a server that runs stand in its log at first. */
const onePage = 4096

/** Without its tables a folder would be taken for a new one, and all that is in it for nobody's. */
export function assertDataComplete(folder: string): void {
  const file = join(folder, 'server.db')
  const [size, logSize] = [file, `${file}-wal`].map((name) => statSync(name, { throwIfNoEntry: false })?.size)
  if (size && (size > onePage || logSize)) return
  // These only make sense together with the tables.
  const found = [...keys, ...photos].find((name) => {
    const path = join(folder, name)
    return existsSync(path) && (!statSync(path).isDirectory() || readdirSync(path).length)
  })
  if (found)
    throw new StartError(
      `${file} is ${size ? 'empty' : 'missing'}, though ${found} is there. Put server.db back. To begin anew without losing anything, rename the folder ${folder}.`,
    )
}

/** Somebody may have copied a part of the data, or started the server, as another user. */
export function assertDataAccess(folder: string): void {
  for (const name of ['.', ...files, ...folders])
    try {
      const place = join(folder, name)
      accessSync(place, constants.R_OK | constants.W_OK)
      if (!folders.includes(name)) continue
      // Photos are never written again, and a copy from a disk for reading only may keep them so.
      const mode = name === 'logs' ? constants.R_OK | constants.W_OK : constants.R_OK
      for (const file of readdirSync(place)) accessSync(join(place, file), mode)
    } catch (error) {
      const { code, path } = error as NodeJS.ErrnoException
      if (code === 'ENOENT' || code === 'ENOTDIR') continue
      if (code !== 'EACCES' && code !== 'EPERM') throw error
      throw new StartError(
        `This user may not use ${path}. All is still there; give the folder back to this user: sudo chown -R ${process.getuid?.()} "${folder}" && chmod -R u+rwX "${folder}"`,
      )
    }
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
  for (const name of [...files, ...folders, ...remains])
    rmSync(join(folder, name), { recursive: true, force: true })
  for (const name of ['pictures', 'aside']) removeEmpty(join(folder, name))
  removeEmpty(folder)
  return existsSync(folder) ? readdirSync(folder) : []
}

/** A link to another disk stays. */
function removeEmpty(folder: string): void {
  const isFolder = lstatSync(folder, { throwIfNoEntry: false })?.isDirectory()
  if (isFolder && !readdirSync(folder).length) rmdirSync(folder)
}
