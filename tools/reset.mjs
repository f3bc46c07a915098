// Removes everything that the server keeps. The next start begins with a fresh world.
import { resolve } from 'node:path'
import { installPackages, root } from './prepare.js'

installPackages()
const { register } = await import('tsx/esm/api')
register()
const { removeData } = await import('../server/store/data-folder')
const { explainError } = await import('../server/start-error')
const folder = resolve(root, process.env.DATA_DIR || 'data')
try {
  const left = removeData(folder)
  console.log(`Removed all that the server kept in ${folder}`)
  if (left.length) console.log(`Left there, for the server didn't make it: ${left.join(', ')}`)
} catch (error) {
  console.error(explainError(error))
  process.exit(1)
}
