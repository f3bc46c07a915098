// Setup file for tests on Windows, which can't delete open files. A database stays open until its last
// statement has been released, so this file makes `rmSync` ignore the error and leave the folders to the
// system.
import fs from 'node:fs'
import { syncBuiltinESMExports } from 'node:module'

const { rmSync } = fs
fs.rmSync = (path, options) => {
  try {
    rmSync(path, options)
  } catch (error) {
    // The code depends on the version of Node.
    if (!['EBUSY', 'EPERM', 'EACCES'].includes((error as NodeJS.ErrnoException).code ?? '')) throw error
  }
}
syncBuiltinESMExports()
