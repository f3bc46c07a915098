// Finds a Chromium for the browser tests: first an installed one, then Debian's package, then Playwright's
// own.
import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { run, toolCommand } from './prepare.js'

const executableNames = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable']
const searchedFolders = [
  ...(process.env.PATH ?? '').split(delimiter),
  '/Applications/Google Chrome.app/Contents/MacOS',
]

export function findBrowser() {
  if (process.env.CHROMIUM) return process.env.CHROMIUM
  return searchedFolders
    .flatMap((folder) => [...executableNames, 'Google Chrome'].map((name) => join(folder, name)))
    .find(existsSync)
}

/**
 * Whether WebKit, the browser engine of iPhones, can be tested. It needs Debian's packages
 * `webkit2gtk-driver` and `xvfb`.
 */
export const hasWebKit = ['WebKitWebDriver', 'Xvfb'].every((name) =>
  searchedFolders.some((folder) => existsSync(join(folder, name))),
)

/** Installs a browser for the tests if there is none. Returns its path; undefined for Playwright's own. */
export function installBrowser() {
  const installedBrowser = findBrowser()
  if (installedBrowser) return installedBrowser
  console.log('Installing a browser …')
  if (process.getuid?.() === 0 && run('apt-get', ['--version'], { stdio: 'ignore' }) === 0) {
    run('apt-get', ['update', '-qq'])
    if (
      run('apt-get', ['install', '-y', '-qq', 'chromium'], { stdio: ['ignore', 'ignore', 'inherit'] }) === 0
    )
      return findBrowser()
  }
  if (run(...toolCommand('playwright', 'install', 'chromium')) === 0) return undefined
  console.error('No browser could be installed. Install Chromium, or set CHROMIUM to the path of one.')
  process.exit(1)
}
