import { spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { root } from './prepare.js'

test('a server started by npm stops with it, although npm terminates only the shell between them', async (context) => {
  context.skip(process.platform === 'win32', 'Windows ends all processes of npm')
  const folder = mkdtempSync(join(tmpdir(), 'serve-test-'))
  const script = "import('./tools/prepare.js').then(({ runServer }) => runServer())"
  const shell = spawn('sh', ['-c', `"${process.execPath}" --eval "${script}"; true`], {
    cwd: root,
    env: { ...process.env, PORT: '0', DATA_DIR: folder, npm_lifecycle_event: 'start' },
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  let output = ''
  shell.stdout.on('data', (text: Buffer) => (output += text.toString()))
  await expect.poll(() => output, { timeout: 50_000 }).toContain('Ready')
  shell.kill()
  // The output ends only when every process that could write to it has ended, including the server.
  await once(shell.stdout, 'end')
  rmSync(folder, { recursive: true, force: true })
})

test('child processes find Node and npm, even if a supervisor starts us without them in PATH', () => {
  const script = `import('./tools/prepare.js').then(({ run }) => process.exit(run('npm --version', [], { shell: true })))`
  const { status } = spawnSync(process.execPath, ['--eval', script], { cwd: root, env: { PATH: '/nowhere' } })
  expect(status).toBe(0)
})
