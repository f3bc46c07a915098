/** An error that the operator can solve. Its message says how, and is shown without a stack trace. */
export class StartError extends Error {}

type SystemError = NodeJS.ErrnoException & { readonly port?: number }

const diskFull = () => 'The disk is full. Make some room, and start again.'

const invalidHost = () =>
  'HOST is not an address of this computer. Start without HOST, or with --phone to let in the whole network.'

const messages: Record<string, (error: SystemError) => string | undefined> = {
  // A missing file is a bug, but a missing folder may be a link to a disk that isn't connected.
  ENOENT: ({ path, syscall }) =>
    syscall === 'mkdir'
      ? `${path} links to a folder that doesn't exist. Is its disk connected? Connect it, and start again.`
      : undefined,
  // Users have to open the new address, because icons on the home screen keep the old port. They find their
  // data there, because cookies are valid for all ports.
  EADDRINUSE: ({ port }) =>
    `Port ${port} is used by another program. Stop that program, or choose another port with PORT. Users then have to open the app at its new address.`,
  EADDRNOTAVAIL: invalidHost,
  ENOTFOUND: invalidHost,
  EACCES: ({ path, port }) =>
    path
      ? `${path} can't be used: this user has no permission.`
      : `Port ${port} is reserved by the system. Choose another port with PORT, such as 8000.`,
  EPERM: ({ path }) => `${path} can't be changed: this user has no permission.`,
  // Windows can't delete open files.
  EBUSY: ({ path }) => `${path} is still in use. Try again, or stop the program that uses it.`,
  EROFS: ({ path }) =>
    `The disk of ${path} has become read-only, as worn memory cards do. Its data can still be read: copy the whole data folder to another disk before you do anything else. server/README.md explains how to continue with the copy.`,
  ENOTDIR: ({ path }) => `DATA_DIR must be a folder, but ${path} is not.`,
  EEXIST: ({ path }) => `DATA_DIR must be a folder, but ${path} is not.`,
  ENOSPC: diskFull,
  SQLITE_FULL: diskFull,
}

/**
 * Returns a message for known problems of the machine. Other errors must be bugs and are returned unchanged.
 */
export function explainError(error: unknown): unknown {
  if (error instanceof StartError) return error.message
  const systemError = error as SystemError
  if (/^SQLITE_(NOTADB|CORRUPT|IOERR|CANTOPEN|READONLY)/.test(systemError.code ?? ''))
    return `The data can't be read: ${systemError.message}. Move the whole data folder away without deleting anything, and put a backup in its place. server/README.md explains how.`
  return messages[systemError.code ?? '']?.(systemError) ?? error
}
