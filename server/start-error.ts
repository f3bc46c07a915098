/** Tells whoever starts the server what to do about it. */
export class StartError extends Error {}

type Failure = NodeJS.ErrnoException & { readonly port?: number }

const causes: Record<string, (error: Failure) => string> = {
  EADDRINUSE: ({ port }) => `Port ${port} is taken. Choose another one with PORT.`,
  EACCES: ({ path }) => `${path ?? 'The port'} can't be used: this user has no right to it.`,
  EPERM: ({ path }) => `${path} can't be changed: this user has no right to it.`,
  EROFS: ({ path }) => `${path} can't be written to. Choose another folder with DATA_DIR.`,
  ENOTDIR: ({ path }) => `${path} is no folder. Choose another one with DATA_DIR.`,
  EEXIST: ({ path }) => `${path} is no folder. Choose another one with DATA_DIR.`,
  ENOSPC: () => 'The disk is full.',
}

/** A sentence for what goes wrong on other machines; the whole error for what must be our own fault. */
export function reasonOf(error: unknown): unknown {
  if (error instanceof StartError) return error.message
  if (String((error as Failure).code).startsWith('SQLITE_'))
    return `The data can't be read: ${(error as Failure).message}. Put a copy of the data folder in its place, or begin anew with "npm run reset".`
  const failure = error as Failure
  return causes[failure.code ?? '']?.(failure) ?? error
}
