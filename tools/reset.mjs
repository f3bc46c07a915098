// Removes everything that the server keeps. The next start begins with a fresh world.
import { resolve } from 'node:path'
import { install, root } from './prepare.js'

install()
const { tsImport } = await import('tsx/esm/api')
const { removeData } = await tsImport('../server/store/reset.ts', import.meta.url)
const { reasonOf } = await tsImport('../server/start-error.ts', import.meta.url)
const folder = resolve(root, process.env.DATA_DIR || 'data')
try {
  const left = removeData(folder)
  console.log(`Removed all that the server kept in ${folder}`)
  if (left.length) console.log(`Left there, for the server didn't make it: ${left.join(', ')}`)
} catch (error) {
  console.error(reasonOf(error))
  process.exit(1)
}
