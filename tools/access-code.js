// `node tools/access-code.js CODE` prints two build settings. An app that is built with them opens its pages
// for testers when the user enters this code.
import { pbkdf2Sync, randomBytes } from 'node:crypto'

const [code] = process.argv.slice(2)
if (!code) {
  console.error('Usage: node tools/access-code.js CODE')
  process.exit(1)
}
const salt = randomBytes(8).toString('hex')
console.log(`VITE_ACCESS_SALT=${salt}`)
console.log(`VITE_ACCESS_DIGEST=${pbkdf2Sync(code, salt, 100, 64, 'sha256').toString('hex')}`)
