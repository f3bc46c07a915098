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
  // Windows removes nothing that is open.
  EBUSY: ({ path }) => `${path} is still in use. Try again, or end the program that uses it.`,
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
