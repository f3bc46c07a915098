// Runs type check, lint and unit tests in parallel, then the end-to-end tests. Arguments after `npm test --`
// select end-to-end tests.
import { spawn, spawnSync } from 'node:child_process'
import { mkdirSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { hasWebKit, installBrowser } from './browser.js'
import { buildApp, installPackages, root, run, toolCommand } from './prepare.js'

const resultsFolder = join(root, 'test-results')

installPackages()
const browser = installBrowser()
if (run(...toolCommand('graphql-codegen', '--config', 'codegen.ts')) !== 0) process.exit(1)
rmSync(resultsFolder, { recursive: true, force: true })
mkdirSync(resultsFolder)

const checks = await Promise.all([
  check('Types', process.execPath, ['tools/types.js']),
  check('Lint', ...toolCommand('oxlint', '--quiet')),
  check('Format', ...toolCommand('oxfmt', '--check')),
  check(
    'Unit tests',
    ...toolCommand(
      'vitest',
      'run',
      '--reporter=default',
      '--reporter=json',
      `--outputFile=${resultsFolder}/unit.json`,
    ),
  ),
  checkRecognition('Tests of the recognition', 'import cv2, scipy, torch', ['train_test.py']),
  // Black's format stays the same in all releases of one year.
  checkRecognition(
    'Format of the recognition',
    'import black; assert black.__version__.startswith("23.")',
    '-m black -S -l 110 --check .'.split(' '),
  ),
])
buildApp()
const env = {
  ...process.env,
  ...(browser && { CHROMIUM: browser }),
  PLAYWRIGHT_JSON_OUTPUT_FILE: `${resultsFolder}/e2e.json`,
}
const playwrightCommand = toolCommand(
  'playwright',
  'test',
  '--project=e2e',
  '--reporter=list,json',
  ...process.argv.slice(2),
)
const hasE2ePassed = run(...playwrightCommand, { env }) === 0

const unitCounts = readCounts('unit.json', (report) => [report.numPassedTests, report.numFailedTests])
const e2eCounts = readCounts('e2e.json', ({ stats, suites }) => [
  stats.expected + stats.flaky,
  stats.unexpected,
  suites.flatMap(flakyTests),
])
for (const name of e2eCounts[2] ?? []) console.log(`\nFlaky, passed only on a retry: ${name}`)
if (!hasWebKit)
  console.log(
    '\nSkipped: the end-to-end tests in WebKit, the browser engine of iPhones. They need Debian’s packages webkit2gtk-driver and xvfb.',
  )
console.log(`\n${unitCounts[0] + e2eCounts[0]} passed, ${unitCounts[1] + e2eCounts[1]} failed`)
process.exit(checks.every(Boolean) && hasE2ePassed ? 0 : 1)

/**
 * Runs a check in `tools/recognition`, unless its Python packages are missing. Most developers don't need
 * them.
 */
function checkRecognition(name, importStatement, args) {
  const python = '/usr/bin/python3'
  if (spawnSync(python, ['-c', importStatement]).status === 0)
    return check(name, python, ['-B', ...args], join(root, 'tools/recognition'))
  console.log(`- ${name} (skipped: its Python packages are not installed)`)
  return true
}

/** Runs a command, and shows its output only if it fails. */
function check(name, command, args, cwd = root) {
  const start = Date.now()
  return new Promise((resolve) => {
    const output = []
    const child = spawn(command, args, { cwd })
    child.stdout.on('data', (data) => output.push(data))
    child.stderr.on('data', (data) => output.push(data))
    child.on('close', (code) => {
      console.log(`${code === 0 ? '✓' : '✗'} ${name} (${((Date.now() - start) / 1000).toFixed(1)} s)`)
      if (code !== 0) console.log(Buffer.concat(output).toString())
      resolve(code === 0)
    })
  })
}

/** Returns the tests that passed only on a retry. Suites can contain other suites. */
function flakyTests({ suites = [], specs = [] }) {
  const flakySpecs = specs.filter(({ tests }) => tests.some(({ status }) => status === 'flaky'))
  return [
    ...flakySpecs.map(({ file, line, title }) => `${file}:${line} ${title}`),
    ...suites.flatMap(flakyTests),
  ]
}

function readCounts(file, count) {
  try {
    return count(JSON.parse(readFileSync(join(resultsFolder, file), 'utf8')))
  } catch {
    return [0, 1]
  }
}
