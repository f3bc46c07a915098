// What `npm start`, `npm test` and `npm run dev` need before anything is installed: Node's own modules only.
import { spawn, spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import {
  existsSync,
  mkdirSync,
  readFileSync,
  readdirSync,
  realpathSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { delimiter, dirname, join, relative } from 'node:path'
import { fileURLToPath } from 'node:url'

export const root = dirname(dirname(fileURLToPath(import.meta.url)))

/** The command line of an installed tool, for `run` and `spawn`. What npm puts into `.bin` is no program on Windows. */
export function toolCommand(name, ...args) {
  const { packages } = JSON.parse(readFileSync(join(root, 'package-lock.json'), 'utf8'))
  const [folder, { bin }] = Object.entries(packages).find(([, { bin }]) => bin?.[name])
  return [process.execPath, [join(root, folder, bin[name]), ...args]]
}

// A supervisor names Node by its path, and may know neither it nor npm by name; what is installed looks for both.
const path = (process.env.PATH ?? '').split(delimiter)
const nodeOnPath = path.map((folder) => join(folder, 'node')).find((file) => existsSync(file))
if (!nodeOnPath || realpathSync(nodeOnPath) !== realpathSync(process.execPath))
  process.env.PATH = [dirname(process.execPath), ...path].join(delimiter)

/** Runs a command to its end and gives its exit code; null when there is no such command. */
export function run(command, args, options = {}) {
  const { status, signal, error } = spawnSync(command, args, { cwd: root, stdio: 'inherit', ...options })
  // The system kills a process that needs more memory than there is, without a message. A shell reports that as 137.
  if (signal === 'SIGKILL' || status === 137)
    console.error('\nThis computer ran out of memory. Close other programs and try again.')
  return error ? null : status
}

function runOrFail(task, command, args, options) {
  if (run(command, args, options) !== 0) fail(task)
}

function fail(task) {
  console.error(`\n${task} failed. The lines above say why.`)
  const user = process.getuid?.()
  const ownerOf = (name) => statSync(join(root, name), { throwIfNoEntry: false })?.uid ?? user
  if (user && ['node_modules', 'node_modules.before', 'dist'].some((name) => ownerOf(name) !== user))
    console.error(
      `Some files belong to another user, probably because of "sudo npm start". To change that: sudo chown -R ${user} "${root}"`,
    )
  process.exit(1)
}

/** Installs the packages when they are missing or older than the lock file. */
export function installPackages() {
  const [major, minor] = process.versions.node.split('.').map(Number)
  if (major < 20 || (major === 20 && minor < 19)) {
    console.error(`Node 20.19 or later is required. This is ${process.version}.`)
    process.exit(1)
  }
  runIfChanged('node_modules/.installed', ['package.json', 'package-lock.json'], readFileSync, () => {
    console.log('Installing packages …')
    // npm begins by removing those that there are: without a network, no version would start any more.
    const [packages, backup] = ['node_modules', 'node_modules.before'].map((name) => join(root, name))
    try {
      if (!existsSync(backup)) renameSync(packages, backup)
    } catch {
      // There are none yet, or the folder is a disk of its own.
    }
    // By a shell, for on Windows npm is a script of one.
    const isInstalled = run('npm ci --no-audit --no-fund --loglevel=error', [], { shell: true }) === 0
    if (!isInstalled && existsSync(backup)) {
      rmSync(packages, { recursive: true, force: true })
      renameSync(backup, packages)
    }
    if (!isInstalled) fail('Installing')
    try {
      rmSync(backup, { recursive: true, force: true })
    } catch {
      // They belong to another user, and are in nobody's way.
    }
  })
}

/** Builds the app when its sources have changed since the last time. */
export function buildApp() {
  const sources = [
    'src',
    'public',
    'index.html',
    'vite.config.ts',
    'codegen.ts',
    'server/schema.graphql',
    'package.json',
    'package-lock.json',
  ]
  const fingerprint = (file) => `${statSync(file).size} ${statSync(file).mtimeMs}`
  const settings = Object.entries(process.env).filter(([name]) => name.startsWith('VITE_'))
  const build = () => {
    console.log('Building the app …')
    runOrFail('Building', ...toolCommand('graphql-codegen', '--config', 'codegen.ts'))
    runOrFail('Building', ...toolCommand('vite', 'build', '--logLevel', 'warn'))
  }
  runIfChanged('dist/.built', sources, fingerprint, build, settings)
}

export const serverEnvironment = {
  NODE_ENV: 'production',
  // With Node's usual four threads, files and large answers wait while photos are made smaller.
  UV_THREADPOOL_SIZE: '8',
  // In bytes: what is larger, such as a photo, goes back to the system as soon as it is not needed.
  MALLOC_MMAP_THRESHOLD_: '1000000',
  MALLOC_TRIM_THRESHOLD_: '1000000',
}

/** Starts the server, which stays; it gets the same arguments and signals as this process. */
export function runServer() {
  const server = spawn(process.execPath, ['--import', 'tsx', 'server/main.ts', ...process.argv.slice(2)], {
    cwd: root,
    stdio: 'inherit',
    env: { ...serverEnvironment, ...process.env },
  })
  // Windows tells the server of Ctrl+C by itself; a signal from here would end it before it has closed its files.
  for (const signal of ['SIGINT', 'SIGTERM'])
    process.on(signal, () => process.platform === 'win32' || server.kill(signal))
  stopWithNpm(() => server.kill('SIGTERM'))
  // Without a code it was killed, or ran out of memory: whoever started us should know.
  server.on('exit', (code) => process.exit(code ?? 1))
}

/** Calls `stop` when npm was terminated: its shell ends then, but doesn't pass the signal on to this process. */
export function stopWithNpm(stop) {
  const parent = process.ppid
  if (process.env.npm_lifecycle_event) setInterval(() => process.ppid === parent || stop(), 1000).unref()
}

/** Does the work unless the stamp says that it was done for these very files and settings. */
function runIfChanged(stampFile, sources, readContent, action, settings = []) {
  const hash = createHash('sha256').update(settings.sort().join('\n'))
  for (const file of sources.flatMap((name) => filesIn(join(root, name))))
    hash.update(relative(root, file)).update(readContent(file))
  const digest = hash.digest('hex')
  const stampPath = join(root, stampFile)
  if (existsSync(stampPath) && readFileSync(stampPath, 'utf8') === digest) return
  action()
  mkdirSync(dirname(stampPath), { recursive: true })
  writeFileSync(stampPath, digest)
}

function filesIn(path) {
  if (!existsSync(path)) return []
  if (!statSync(path).isDirectory()) return [path]
  return readdirSync(path, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile() && !entry.name.includes('.generated.'))
    .map((entry) => join(entry.parentPath, entry.name))
    .sort()
}
