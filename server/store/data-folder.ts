import {
  accessSync,
  constants,
  existsSync,
  lstatSync,
  readdirSync,
  rmSync,
  rmdirSync,
  statSync,
  unlinkSync,
} from 'node:fs'
import { join } from 'node:path'
import { StartError } from '../start-error'
import { Database } from './database'

const photoFolders = ['pictures/photos', 'pictures/scans']
const keyFiles = ['token.key', 'push-keys.json']

/**
 * Folders and files that the server creates in its data folder. All others belong to the operator, including
 * the settings in `config`.
 */
const ownFolders = [...photoFolders, 'aside/photos', 'aside/scans', 'resized', 'logs']
const ownFiles = ['server.db', 'server.db-wal', ...keyFiles, 'certificate.pem']
/** Left behind if the server was killed while writing. */
const temporaryFiles = [
  ...[...keyFiles, 'certificate.pem'].map((name) => `${name}.new`),
  ...['server.db-shm', 'server.db-journal'],
]

/**
 * Size of a database without tables. The tables of a new database are only in its write-ahead log at first.
 */
const emptyDatabaseBytes = 4096

/**
 * Throws if the database is missing although other data exists. The server would otherwise start from scratch
 * and treat all photos as unused.
 */
export function assertDataComplete(folder: string): void {
  const file = join(folder, 'server.db')
  const [size, logSize] = [file, `${file}-wal`].map((name) => statSync(name, { throwIfNoEntry: false })?.size)
  if (size && (size > emptyDatabaseBytes || logSize)) return
  // Looks for data that is useless without the database.
  const remainingPart = [...keyFiles, ...photoFolders].find((name) => {
    const path = join(folder, name)
    return existsSync(path) && (!statSync(path).isDirectory() || readdirSync(path).length)
  })
  if (remainingPart)
    throw new StartError(
      `${file} is ${size ? 'empty' : 'missing'}, though ${remainingPart} is there. Put server.db back. To start from scratch without losing anything, rename the folder ${folder}.`,
    )
}

/**
 * Throws if the server can't read or write its data. This happens if another user of this machine has copied
 * the data or started the server.
 */
export function assertDataAccess(folder: string): void {
  for (const name of ['.', ...ownFiles, ...ownFolders])
    try {
      const path = join(folder, name)
      accessSync(path, constants.R_OK | constants.W_OK)
      if (!ownFolders.includes(name)) continue
      // Photos only have to be readable: they are never rewritten, and copies from a read-only disk may be
      // read-only too.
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

/**
 * Removes all data of the server. Throws if the server is running. Returns the names of the files that are
 * left.
 */
export function removeData(folder: string): string[] {
  if (!existsSync(folder)) return []
  // DATA_DIR may name a folder that has nothing to do with the server.
  if (!existsSync(join(folder, 'server.db')))
    throw new StartError(`There is no server data in ${folder}: server.db is missing.`)
  try {
    new Database(folder).close()
  } catch (error) {
    if (error instanceof StartError) throw error
    // A corrupted database can be removed too.
  }
  for (const name of [...ownFiles, ...temporaryFiles])
    // Unlike `rmSync`, this tells in all versions of Node if another program still uses the file.
    if (existsSync(join(folder, name))) unlinkSync(join(folder, name))
  for (const name of ownFolders) rmSync(join(folder, name), { recursive: true, force: true })
  for (const name of ['pictures', 'aside']) removeIfEmpty(join(folder, name))
  removeIfEmpty(folder)
  return existsSync(folder) ? readdirSync(folder) : []
}

/** Removes an empty folder. Keeps links to other disks. */
function removeIfEmpty(folder: string): void {
  const isFolder = lstatSync(folder, { throwIfNoEntry: false })?.isDirectory()
  if (isFolder && !readdirSync(folder).length) rmdirSync(folder)
}
