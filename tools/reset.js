// Deletes all data of the server. Its next start begins from scratch.
import { resolve } from 'node:path'
import { installPackages, root } from './prepare.js'

installPackages()
const { register } = await import('tsx/esm/api')
register()
const { removeData } = await import('../server/store/data-folder')
const { explainError } = await import('../server/start-error')
const folder = resolve(root, process.env.DATA_DIR || 'data')
try {
  const remaining = removeData(folder)
  console.log(`Deleted the server’s data in ${folder}`)
  if (remaining.length) console.log(`Kept, because the server did not create it: ${remaining.join(', ')}`)
} catch (error) {
  console.error(explainError(error))
  process.exit(1)
}
