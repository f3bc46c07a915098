// Prepares `npm start`, `npm test` and `npm run dev`. Only Node's own modules can be used here, because the
// packages may not be installed yet.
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

/**
 * Returns the command line of an installed tool, for `run` and `spawn`. Windows can't run the scripts in
 * `.bin` directly.
 */
export function toolCommand(name, ...args) {
  const { packages } = JSON.parse(readFileSync(join(root, 'package-lock.json'), 'utf8'))
  const [folder, { bin }] = Object.entries(packages).find(([, { bin }]) => bin?.[name])
  return [process.execPath, [join(root, folder, bin[name]), ...args]]
}

// A supervisor may start Node by its full path, without `node` and `npm` in PATH. Child processes need both.
const path = (process.env.PATH ?? '').split(delimiter)
const nodeOnPath = path.map((folder) => join(folder, 'node')).find((file) => existsSync(file))
if (!nodeOnPath || realpathSync(nodeOnPath) !== realpathSync(process.execPath))
  process.env.PATH = [dirname(process.execPath), ...path].join(delimiter)

/** Runs a command and returns its exit code, or null if the command doesn't exist. */
export function run(command, args, options = {}) {
  const { status, signal, error } = spawnSync(command, args, { cwd: root, stdio: 'inherit', ...options })
  // The system kills a process without any message when memory runs out. A shell reports that as code 137.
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

/** Installs the packages if they are missing or don't match the lock file. */
export function installPackages() {
  const [major, minor] = process.versions.node.split('.').map(Number)
  // The build tools load ES modules with `require`, which other versions don't support.
  const isSupported = major === 20 ? minor >= 19 : major > 22 || (major === 22 && minor >= 12)
  if (!isSupported) {
    console.error(
      `Node 20.19, or 22.12 or later, is required. This is ${process.version}. Install a newer one from nodejs.org.`,
    )
    process.exit(1)
  }
  if (process.platform === 'win32' && process.arch === 'arm64') {
    console.error(
      'The database needs Node for x64, which also runs on this computer. Install it from nodejs.org.',
    )
    process.exit(1)
  }
  if (!['x64', 'arm64'].includes(process.arch)) {
    console.error(
      `Recognising bricks needs a 64-bit operating system, and Node for x64 or arm64. This one is for ${process.arch}.`,
    )
    process.exit(1)
  }
  runIfChanged('node_modules/.installed', ['package.json', 'package-lock.json'], readFileSync, () => {
    console.log('Installing packages …')
    // npm first deletes the installed packages. A backup restores them if npm then fails, for example without
    // a network.
    const [packages, backup] = ['node_modules', 'node_modules.before'].map((name) => join(root, name))
    try {
      if (!existsSync(backup)) renameSync(packages, backup)
    } catch {
      // There are no packages yet, or the folder can't be renamed because it is a mount point.
    }
    // On Windows, npm is a script, which only a shell can run. Without `--include=dev`, it leaves out the
    // build tools if `NODE_ENV` is `production`.
    const isInstalled =
      run('npm ci --include=dev --no-audit --no-fund --loglevel=error', [], { shell: true }) === 0
    if (!isInstalled && existsSync(backup)) {
      rmSync(packages, { recursive: true, force: true })
      renameSync(backup, packages)
    }
    if (!isInstalled) fail('Installing')
    if (existsSync(backup)) console.log('Deleting the previous packages …') // takes a minute on some disks
    try {
      rmSync(backup, { recursive: true, force: true })
    } catch {
      // The backup can't be deleted, because it belongs to another user. It does no harm.
    }
  })
}

/** Builds the app if its sources have changed since the last build. */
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
  // Resizing photos can keep all of Node's usual four threads busy, and then files and large responses have
  // to wait.
  UV_THREADPOOL_SIZE: '8',
  // With these settings, the C library returns freed memory to the system immediately if it is a block of at
  // least a million bytes, such as that of a photo. It keeps smaller blocks for the next use.
  MALLOC_MMAP_THRESHOLD_: '1000000',
  MALLOC_TRIM_THRESHOLD_: '1000000',
}

/** Starts the server with the arguments of this process, and passes signals on to it. */
export function runServer() {
  const server = spawn(process.execPath, ['--import', 'tsx', 'server/main.ts', ...process.argv.slice(2)], {
    cwd: root,
    stdio: 'inherit',
    env: { ...serverEnvironment, ...process.env },
  })
  // On Windows, Ctrl+C reaches the server directly. Passing the signal on would kill the server before it has
  // closed its files.
  for (const signal of ['SIGINT', 'SIGTERM'])
    process.on(signal, () => process.platform === 'win32' || server.kill(signal))
  stopWithNpm(() => server.kill('SIGTERM'))
  // `code` is null if the server was killed, for example because memory ran out. That counts as a failure.
  server.on('exit', (code) => process.exit(code ?? 1))
}

/**
 * Calls `stop` when npm is terminated. npm's shell ends then, but doesn't pass the signal on to this process.
 */
export function stopWithNpm(stop) {
  const parent = process.ppid
  if (process.env.npm_lifecycle_event) setInterval(() => process.ppid === parent || stop(), 1000).unref()
}

/** Runs `action`, unless the stamp file shows that it has already run for the same sources and settings. */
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
