// Runs `npm run screens`, which takes screenshots, and `npm run bench`, which measures performance.
import { installBrowser } from './browser.js'
import { buildApp, installPackages, run, toolCommand } from './prepare.js'

const [project, ...rest] = process.argv.slice(2)
installPackages()
const CHROMIUM = installBrowser()
buildApp()
const env = { ...process.env, ...(CHROMIUM && { CHROMIUM }), ...(project === 'bench' && { WORKERS: '1' }) }
process.exit(
  run(...toolCommand('playwright', 'test', `--project=${project}`, '--reporter=list', ...rest), { env }) ?? 1,
)
