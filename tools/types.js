// Types: of everything, then of the app once more, in a browser that has only what all of the lowest ones have.
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import { root, run, toolCommand } from './prepare.js'

const require = createRequire(import.meta.url)
const phones = { iOS: 'safari_ios', Chrome: 'chrome_android', Firefox: 'firefox_android' }
const lowest = require('../package.json').browserslist.map((one) => one.split(' '))
const { api } = require('@mdn/browser-compat-data')

const polyfills = new Set(
  readFileSync(join(root, 'src/platform/polyfills.ts'), 'utf8').match(/\w+(\.prototype)?\.\w+(?= \?\?=)/g),
)
const needed = new Set()

/** Those who have a member: browsers' types gather in one place what several have. */
const owners = Object.create(null)
for (const [owner, members] of Object.entries(api))
  for (const name in members) (owners[name] ??= []).push(owner)

function isEverywhere({ support }) {
  return lowest.every(([browser, version]) => {
    const isUntil = (end) => Number.parseFloat(String(end).replace('≤', '')) <= version
    return [support[phones[browser]]]
      .flat()
      .some(
        ({ version_added, version_removed, prefix, alternative_name, flags }) =>
          isUntil(version_added) && !isUntil(version_removed) && !(prefix || alternative_name || flags),
      )
  })
}

function isMissing(owner, name, standIn) {
  const homes = api[owner] ? [owner] : (owners[name] ?? [])
  const known = homes.flatMap((home) => api[home][name]?.__compat ?? [])
  if (!known.length || known.some(isEverywhere)) return false
  if (polyfills.has(standIn)) needed.add(standIn)
  return !polyfills.has(standIn)
}

/** What one of them lacks may be undefined; a function that one lacks isn't there. */
function reduced(types) {
  let owner = ''
  let isStatic = false
  return types.replaceAll(/^.+$/gm, (line) => {
    const [, kind, block] = /^(interface|declare var) (\w+)/.exec(line) ?? []
    if (block) {
      ;[owner, isStatic] = [block, kind !== 'interface']
      const { __compat } = api[owner] ?? {}
      if (!__compat || isEverywhere(__compat)) return line
      // Who has come by one of these has all of it.
      owner = ''
      return line.replace(/^(declare var \w+:)/, '$1 undefined |')
    }
    const [, name] = /^ {4}(?:readonly )?(\w+)[:(<]/.exec(line) ?? []
    // What is handed to a browser may name what it doesn't know.
    if (name && owner && !/(Options|Init|Parameters|Properties|Timing)$/.test(owner)) {
      const isGone = isStatic
        ? isMissing(owner, `${name}_static`, `${owner}.${name}`)
        : isMissing(owner, name, `${owner}.prototype.${name}`)
      return isGone ? line.replace(name, `${name}?`) : line
    }
    const [, global] = /^declare function (\w+)/.exec(line) ?? []
    return global && isMissing('Window', global, `window.${global}`) ? '' : line
  })
}

const compiler = require.resolve(`@typescript/typescript-${process.platform}-${process.arch}/package.json`)
const folder = join(root, 'node_modules/.lowest-browsers')
mkdirSync(folder, { recursive: true })
writeFileSync(
  join(folder, 'dom.d.ts'),
  reduced(readFileSync(join(dirname(compiler), 'lib/lib.dom.d.ts'), 'utf8')),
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
for (const standIn of polyfills)
  if (!needed.has(standIn)) throw new Error(`All browsers have ${standIn}: it needs no stand-in any more`)

process.exitCode = run(...toolCommand('tsc')) || run(...toolCommand('tsc', '-p', folder))
