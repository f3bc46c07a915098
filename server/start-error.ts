import { accessSync, constants, readdirSync } from 'node:fs'
import { join } from 'node:path'

/** Tells whoever starts the server what to do about it. */
export class StartError extends Error {}

type Failure = NodeJS.ErrnoException & { readonly port?: number }

const noSpace = () => 'The disk is full. Make some room, and start again.'

const noAddress = () =>
  'HOST is no address that this computer has now. Leave it out; with --phone the whole network is let in.'

const causes: Record<string, (error: Failure) => string | undefined> = {
  // Whatever else isn't there is our own fault.
  ENOENT: ({ path, syscall }) =>
    syscall === 'mkdir'
      ? `${path} leads to a folder that isn't there. Is its disk connected? Start again when it is.`
      : undefined,
  // For browsers another port is another app.
  EADDRINUSE: ({ port }) =>
    `Port ${port} is taken by another program. End that one; or, as long as nobody uses the app yet, choose another port with PORT.`,
  EADDRNOTAVAIL: noAddress,
  ENOTFOUND: noAddress,
  EACCES: ({ path }) => `${path ?? 'The port'} can't be used: this user has no right to it.`,
  EPERM: ({ path }) => `${path} can't be changed: this user has no right to it.`,
  EROFS: ({ path }) =>
    `The disk of ${path} lets nobody write any more, as worn memory cards do. What is on it can still be read: copy the whole data folder to another disk before you do anything else. server/README.md tells how to go on with a copy.`,
  ENOTDIR: ({ path }) => `DATA_DIR must name a folder, and ${path} is none.`,
  EEXIST: ({ path }) => `DATA_DIR must name a folder, and ${path} is none.`,
  ENOSPC: noSpace,
  SQLITE_FULL: noSpace,
}

/** A sentence for what goes wrong on other machines; the whole error for what must be our own fault. */
export function reasonOf(error: unknown): unknown {
  if (error instanceof StartError) return error.message
  const failure = error as Failure
  if (/^SQLITE_(NOTADB|CORRUPT|IOERR|CANTOPEN|READONLY)/.test(failure.code ?? ''))
    return `The data can't be read: ${failure.message}. Put the whole data folder aside, without deleting anything, and a backup in its place: server/README.md tells how.`
  return causes[failure.code ?? '']?.(failure) ?? error
}

const keptFiles = ['.', 'server.db', 'server.db-wal', 'token.key', 'push-keys.json']
const keptFolders = [
  ...['logs', 'resized', 'pictures/photos', 'pictures/scans'],
  ...['aside', 'aside/photos', 'aside/scans'],
]

/** Somebody may have copied a part of the data, or started the server, as another user. */
export function mustOwn(folder: string): void {
  for (const name of [...keptFiles, ...keptFolders])
    try {
      const place = join(folder, name)
      accessSync(place, constants.R_OK | constants.W_OK)
      if (!keptFolders.includes(name)) continue
      // Photos are never written again, and a copy from a disk for reading only may keep them so.
      const mode = name === 'logs' ? constants.R_OK | constants.W_OK : constants.R_OK
      for (const file of readdirSync(place)) accessSync(join(place, file), mode)
    } catch (error) {
      const { code, path } = error as Failure
      if (code === 'ENOENT' || code === 'ENOTDIR') continue
      if (code !== 'EACCES' && code !== 'EPERM') throw error
      throw new StartError(
        `This user may not use ${path}. All is still there; give the folder back to this user: sudo chown -R ${process.getuid?.()} "${folder}" && chmod -R u+rwX "${folder}"`,
      )
    }
}
