/** An error that tells the operator how to solve the problem. Shown without a stack trace. */
export class StartError extends Error {}

type Failure = NodeJS.ErrnoException & { readonly port?: number }

const noSpace = () => 'The disk is full. Make some room, and start again.'

const noAddress = () =>
  'HOST is no address that this computer has now. Leave it out; with --phone the whole network is let in.'

const causes: Record<string, (error: Failure) => string | undefined> = {
  // Any other missing file is a bug.
  ENOENT: ({ path, syscall }) =>
    syscall === 'mkdir'
      ? `${path} leads to a folder that isn't there. Is its disk connected? Start again when it is.`
      : undefined,
  // Browsers treat another port as another app, with its own storage.
  EADDRINUSE: ({ port }) =>
    `Port ${port} is taken by another program. End that one; or, as long as nobody uses the app yet, choose another port with PORT.`,
  EADDRNOTAVAIL: noAddress,
  ENOTFOUND: noAddress,
  EACCES: ({ path }) => `${path ?? 'The port'} can't be used: this user has no right to it.`,
  EPERM: ({ path }) => `${path} can't be changed: this user has no right to it.`,
  // Windows can't delete open files.
  EBUSY: ({ path }) => `${path} is still in use. Try again, or end the program that uses it.`,
  EROFS: ({ path }) =>
    `The disk of ${path} lets nobody write any more, as worn memory cards do. What is on it can still be read: copy the whole data folder to another disk before you do anything else. server/README.md tells how to go on with a copy.`,
  ENOTDIR: ({ path }) => `DATA_DIR must name a folder, and ${path} is none.`,
  EEXIST: ({ path }) => `DATA_DIR must name a folder, and ${path} is none.`,
  ENOSPC: noSpace,
  SQLITE_FULL: noSpace,
}

/** Returns a sentence for known problems of the machine, or the whole error if it must be a bug. */
export function explainError(error: unknown): unknown {
  if (error instanceof StartError) return error.message
  const failure = error as Failure
  if (/^SQLITE_(NOTADB|CORRUPT|IOERR|CANTOPEN|READONLY)/.test(failure.code ?? ''))
    return `The data can't be read: ${failure.message}. Put the whole data folder aside, without deleting anything, and a backup in its place: server/README.md tells how.`
  return causes[failure.code ?? '']?.(failure) ?? error
}
