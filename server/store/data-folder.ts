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

const photoFolders = ['pictures/photos', 'pictures/scans']
const keyFiles = ['token.key', 'push-keys.json']

/** What the server makes in its data folder. The rest belongs to whoever put it there, the settings in `config` too. */
const ownFolders = [...photoFolders, 'aside/photos', 'aside/scans', 'resized', 'logs']
const ownFiles = ['server.db', 'server.db-wal', ...keyFiles, 'certificate.pem']
/** What is left of a write that was broken off. */
const temporaryFiles = [
  ...[...keyFiles, 'certificate.pem'].map((name) => `${name}.new`),
  ...['server.db-shm', 'server.db-journal'],
]

/** In bytes: a file of this size holds no tables yet. Those of a server that runs stand in its log at first. */
const pageBytes = 4096

/** Without its tables a folder would be taken for a new one, and all that is in it for nobody's. */
export function assertDataComplete(folder: string): void {
  const file = join(folder, 'server.db')
  const [size, logSize] = [file, `${file}-wal`].map((name) => statSync(name, { throwIfNoEntry: false })?.size)
  if (size && (size > pageBytes || logSize)) return
  // These only make sense together with the tables.
  const remainingPart = [...keyFiles, ...photoFolders].find((name) => {
    const path = join(folder, name)
    return existsSync(path) && (!statSync(path).isDirectory() || readdirSync(path).length)
  })
  if (remainingPart)
    throw new StartError(
      `${file} is ${size ? 'empty' : 'missing'}, though ${remainingPart} is there. Put server.db back. To start from scratch without losing anything, rename the folder ${folder}.`,
    )
}

/** Somebody may have copied a part of the data, or started the server, as another user. */
export function assertDataAccess(folder: string): void {
  for (const name of ['.', ...ownFiles, ...ownFolders])
    try {
      const path = join(folder, name)
      accessSync(path, constants.R_OK | constants.W_OK)
      if (!ownFolders.includes(name)) continue
      // Photos are never written again, and a copy from a disk for reading only may keep them so.
      const mode = name === 'logs' ? constants.R_OK | constants.W_OK : constants.R_OK
      for (const file of readdirSync(path)) accessSync(join(path, file), mode)
    } catch (error) {
      const { code, path } = error as NodeJS.ErrnoException
      if (code === 'ENOENT' || code === 'ENOTDIR') continue
      if (code !== 'EACCES' && code !== 'EPERM') throw error
      throw new StartError(
        `This user has no permission for ${path}. No data is lost. Make this user the owner of the folder again: sudo chown -R ${process.getuid?.()} "${folder}" && chmod -R u+rwX "${folder}"`,
      )
    }
}

/** Removes all that the server keeps, unless it is running. Gives the names of what stays. */
export function removeData(folder: string): string[] {
  if (!existsSync(folder)) return []
  // DATA_DIR may name a folder of quite other things.
  if (!existsSync(join(folder, 'server.db')))
    throw new StartError(`There is no server data in ${folder}: server.db is missing.`)
  try {
    new Database(folder).close()
  } catch (error) {
    if (error instanceof StartError) throw error
    // It can't be read, which may well be why it shall go.
  }
  for (const name of [...ownFiles, ...ownFolders, ...temporaryFiles])
    rmSync(join(folder, name), { recursive: true, force: true })
  for (const name of ['pictures', 'aside']) removeIfEmpty(join(folder, name))
  removeIfEmpty(folder)
  return existsSync(folder) ? readdirSync(folder) : []
}

/** A link to another disk stays. */
function removeIfEmpty(folder: string): void {
  const isFolder = lstatSync(folder, { throwIfNoEntry: false })?.isDirectory()
  if (isFolder && !readdirSync(folder).length) rmdirSync(folder)
}
