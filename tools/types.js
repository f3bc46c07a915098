// Checks the types of the whole project. Then checks the app again, with only those browser interfaces that
// all supported browsers have.
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import { root, run, toolCommand } from './prepare.js'

const require = createRequire(import.meta.url)
const compatDataNames = { iOS: 'safari_ios', Chrome: 'chrome_android', Firefox: 'firefox_android' }
const lowestBrowsers = require('../package.json').browserslist.map((browser) => browser.split(' '))
const { api } = require('@mdn/browser-compat-data')

const polyfills = new Set(
  readFileSync(join(root, 'src/platform/polyfills.ts'), 'utf8').match(/\w+(\.prototype)?\.\w+(?= \?\?=)/g),
)
const usedPolyfills = new Set()

/**
 * Names of the interfaces that have a member, by the member's name. TypeScript declares some members on a
 * common parent interface, but the compatibility data lists them for each interface.
 */
const interfacesByMember = Object.create(null)
for (const [owner, members] of Object.entries(api))
  for (const name in members) (interfacesByMember[name] ??= []).push(owner)

function isSupportedEverywhere({ support }) {
  return lowestBrowsers.every(([browser, version]) => {
    const isAtMostLowest = (limit) => Number.parseFloat(String(limit).replace('≤', '')) <= version
    return [support[compatDataNames[browser]]]
      .flat()
      .some(
        ({ version_added, version_removed, prefix, alternative_name, flags }) =>
          isAtMostLowest(version_added) &&
          !isAtMostLowest(version_removed) &&
          !(prefix || alternative_name || flags),
      )
  })
}

function isMissing(owner, name, polyfill) {
  const interfaces = api[owner] ? [owner] : (interfacesByMember[name] ?? [])
  const compatEntries = interfaces.flatMap((each) => api[each][name]?.__compat ?? [])
  if (!compatEntries.length || compatEntries.some(isSupportedEverywhere)) return false
  if (polyfills.has(polyfill)) usedPolyfills.add(polyfill)
  return !polyfills.has(polyfill)
}

/**
 * Marks members as optional if a supported browser lacks them, and removes global functions that a supported
 * browser lacks.
 */
function restrictTypes(types) {
  let owner = ''
  let isStatic = false
  return types.replaceAll(/^.+$/gm, (line) => {
    const [, kind, blockName] = /^(interface|declare var) (\w+)/.exec(line) ?? []
    if (blockName) {
      ;[owner, isStatic] = [blockName, kind !== 'interface']
      const { __compat } = api[owner] ?? {}
      if (!__compat || isSupportedEverywhere(__compat)) return line
      // Objects of this type exist only in browsers that support it, so its members needn't be optional.
      owner = ''
      return line.replace(/^(declare var \w+:)/, '$1 undefined |')
    }
    const [, name] = /^ {4}(?:readonly )?(\w+)[:(<]/.exec(line) ?? []
    // Types of options stay as they are, because browsers ignore options that they don't know.
    if (name && owner && !/(Options|Init|Parameters|Properties|Timing)$/.test(owner)) {
      const isUnavailable = isStatic
        ? isMissing(owner, `${name}_static`, `${owner}.${name}`)
        : isMissing(owner, name, `${owner}.prototype.${name}`)
      return isUnavailable ? line.replace(name, `${name}?`) : line
    }
    const [, globalFunction] = /^declare function (\w+)/.exec(line) ?? []
    return globalFunction && isMissing('Window', globalFunction, `window.${globalFunction}`) ? '' : line
  })
}

const compilerPackage = require.resolve(
  `@typescript/typescript-${process.platform}-${process.arch}/package.json`,
)
const folder = join(root, 'node_modules/.lowest-browsers')
mkdirSync(folder, { recursive: true })
writeFileSync(
  join(folder, 'dom.d.ts'),
  restrictTypes(readFileSync(join(dirname(compilerPackage), 'lib/lib.dom.d.ts'), 'utf8')),
)
writeFileSync(
  join(folder, 'tsconfig.json'),
  JSON.stringify({
    extends: '../../tsconfig.json',
    compilerOptions: { lib: ['es2023', 'webworker.importscripts'] },
    files: ['dom.d.ts'],
    include: ['../../src'],
    exclude: ['../../src/**/*.test.ts', '../../src/**/testing.ts'],
  }),
)
for (const polyfill of polyfills)
  if (!usedPolyfills.has(polyfill))
    throw new Error(`All supported browsers have ${polyfill}: remove its polyfill`)

process.exitCode = run(...toolCommand('tsc')) || run(...toolCommand('tsc', '-p', folder))
