// Removes everything that the server keeps. The next start begins with a fresh world.
import { existsSync, readFileSync, rmSync, statSync } from 'node:fs'
import { join, resolve } from 'node:path'

const folder = resolve(import.meta.dirname, '..', process.env.DATA_DIR || 'data')
const owner = join(folder, 'server.pid')
// A running server touches this file every few seconds; a killed one leaves it behind.
if (existsSync(owner) && Date.now() - statSync(owner).mtimeMs < 15_000 && isRunning(owner)) {
  console.error('A server is using the data. Stop it first.')
  process.exit(1)
}
rmSync(folder, { recursive: true, force: true })
console.log(`Removed ${folder}`)

function isRunning(owner) {
  try {
    return process.kill(Number(readFileSync(owner, 'utf8')), 0)
  } catch (error) {
    return error.code === 'EPERM'
  }
}
