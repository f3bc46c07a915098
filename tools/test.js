// Types, lint and unit tests side by side, then the browser roads. Words after `npm test --` choose browser tests.
import { spawn, spawnSync } from 'node:child_process'
import { mkdirSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { hasWebKit, installBrowser } from './browser.js'
import { buildApp, installPackages, root, run, toolCommand } from './prepare.js'

const results = join(root, 'test-results')

installPackages()
const browser = installBrowser()
if (run(...toolCommand('graphql-codegen', '--config', 'codegen.ts')) !== 0) process.exit(1)
rmSync(results, { recursive: true, force: true })
mkdirSync(results)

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
      `--outputFile=${results}/unit.json`,
    ),
  ),
  checkRecogniser('Recogniser', 'import cv2, scipy, torch', ['train_test.py']),
  // Black formats alike for a year.
  checkRecogniser(
    'Recogniser’s format',
    'import black; assert black.__version__.startswith("23.")',
    '-m black -S -l 110 --check .'.split(' '),
  ),
])
buildApp()
const env = {
  ...process.env,
  ...(browser && { CHROMIUM: browser }),
  PLAYWRIGHT_JSON_OUTPUT_FILE: `${results}/e2e.json`,
}
const walk = toolCommand(
  'playwright',
  'test',
  '--project=e2e',
  '--reporter=list,json',
  ...process.argv.slice(2),
)
const hasE2ePassed = run(...walk, { env }) === 0

const unit = read('unit.json', (report) => [report.numPassedTests, report.numFailedTests])
const e2e = read('e2e.json', ({ stats, suites }) => [
  stats.expected + stats.flaky,
  stats.unexpected,
  suites.flatMap(repeated),
])
for (const name of e2e[2] ?? []) console.log(`\nPassed only when it was repeated: ${name}`)
if (!hasWebKit)
  console.log(
    '\nPassed over: the roads in WebKit, as on iPhones. They need Debian’s webkit2gtk-driver and xvfb.',
  )
console.log(`\n${unit[0] + e2e[0]} passed, ${unit[1] + e2e[1]} failed`)
process.exit(checks.every(Boolean) && hasE2ePassed ? 0 : 1)

/** The recogniser's workshop needs Debian's Python, and packages that only those have who work there. */
function checkRecogniser(name, needed, args) {
  const python = '/usr/bin/python3'
  if (spawnSync(python, ['-c', needed]).status === 0)
    return check(name, python, ['-B', ...args], join(root, 'tools/recognition'))
  console.log(`- ${name} (passed over: its Python packages aren't here)`)
  return true
}

/** Runs quietly; what it printed is shown when it failed. */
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

/** Each suite holds others and its own roads. */
function repeated({ suites = [], specs = [] }) {
  const own = specs.filter(({ tests }) => tests.some(({ status }) => status === 'flaky'))
  return [...own.map(({ file, line, title }) => `${file}:${line} ${title}`), ...suites.flatMap(repeated)]
}

function read(file, count) {
  try {
    return count(JSON.parse(readFileSync(join(results, file), 'utf8')))
  } catch {
    return [0, 1]
  }
}
