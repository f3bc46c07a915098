// `npm run screens` and `npm run bench`: walks in the browser that are looked at or measured, not judged.
import { join } from 'node:path'
import { installBrowser } from './browser.js'
import { build, install, root, run } from './prepare.js'

const [project, ...rest] = process.argv.slice(2)
install()
const CHROMIUM = installBrowser()
build()
const env = { ...process.env, ...(CHROMIUM && { CHROMIUM }), ...(project === 'bench' && { WORKERS: '1' }) }
process.exit(
  run(
    join(root, 'node_modules/.bin/playwright'),
    ['test', `--project=${project}`, '--reporter=list', ...rest],
    { env },
  ) ?? 1,
)
