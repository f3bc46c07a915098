import { spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { root } from './prepare.js'

test('a server that npm has started ends with npm, which tells only the shell between them', async (context) => {
  context.skip(process.platform === 'win32', 'It tells them all')
  const folder = mkdtempSync(join(tmpdir(), 'serve-test-'))
  const work = "import('./tools/prepare.js').then(({ runServer }) => runServer())"
  const shell = spawn('sh', ['-c', `"${process.execPath}" --eval "${work}"; true`], {
    cwd: root,
    env: { ...process.env, PORT: '0', DATA_DIR: folder, npm_lifecycle_event: 'start' },
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  let said = ''
  shell.stdout.on('data', (text: Buffer) => (said += text.toString()))
  await expect.poll(() => said, { timeout: 50_000 }).toContain('Ready')
  shell.kill()
  // Only when the last one that could write to it has ended.
  await once(shell.stdout, 'end')
  rmSync(folder, { recursive: true, force: true })
})

test('what is installed and built finds Node and npm, also when a supervisor knows neither by name', () => {
  const work = `import('./tools/prepare.js').then(({ run }) => process.exit(run('npm --version', [], { shell: true })))`
  const { status } = spawnSync(process.execPath, ['--eval', work], { cwd: root, env: { PATH: '/nowhere' } })
  expect(status).toBe(0)
})
