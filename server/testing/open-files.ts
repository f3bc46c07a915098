// For Windows, which removes no open file: a database stays open until its last statement has been forgotten, so the
// folders of tests are left to the system there.
import fs from 'node:fs'
import { syncBuiltinESMExports } from 'node:module'

const { rmSync } = fs
fs.rmSync = (path, options) => {
  try {
    rmSync(path, options)
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EBUSY') throw error
  }
}
syncBuiltinESMExports()
