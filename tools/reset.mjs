// Removes everything that the server keeps. The next start begins with a fresh world.
import { existsSync, rmSync, statSync } from 'node:fs'
import { join, resolve } from 'node:path'

const folder = resolve(import.meta.dirname, '..', process.env.DATA_DIR || 'data')
const owner = join(folder, 'server.pid')
// A running server touches this file every few seconds.
if (existsSync(owner) && Date.now() - statSync(owner).mtimeMs < 15_000) {
  console.error('A server is using the data. Stop it first.')
  process.exit(1)
}
rmSync(folder, { recursive: true, force: true })
console.log(`Removed ${folder}`)
