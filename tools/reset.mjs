// Removes everything that the server keeps. The next start begins with a fresh world.
import { rmSync } from 'node:fs'
import { resolve } from 'node:path'

const folder = resolve(import.meta.dirname, '..', process.env.DATA_DIR || 'data')
rmSync(folder, { recursive: true, force: true })
console.log(`Removed ${folder}`)
