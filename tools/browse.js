// `npm run screens` and `npm run bench`: walks in the browser that are looked at or measured, not judged.
import { installBrowser } from './browser.js'
import { build, install, run, tool } from './prepare.js'

const [project, ...rest] = process.argv.slice(2)
install()
const CHROMIUM = installBrowser()
build()
const env = { ...process.env, ...(CHROMIUM && { CHROMIUM }), ...(project === 'bench' && { WORKERS: '1' }) }
process.exit(
  run(...tool('playwright', 'test', `--project=${project}`, '--reporter=list', ...rest), { env }) ?? 1,
)
