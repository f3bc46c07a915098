import { spawnSync } from 'node:child_process'
import { chmodSync, chownSync, mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { startTestServer } from './testing/test-server'

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'start-test-'))
})
afterEach(() => rmSync(folder, { recursive: true, force: true }))

/** Root may write everything, so the server then runs as nobody. */
const isRoot = process.getuid?.() === 0
const uid = isRoot ? 65_534 : undefined
const mayRun = !spawnSync(process.execPath, ['--import', 'tsx', '--eval', ''], { uid }).status

function start(dataFolder = folder): string {
  const { stderr, status } = spawnSync(process.execPath, ['--import', 'tsx', 'server/main.ts'], {
    env: { ...process.env, PORT: '0', DATA_DIR: dataFolder },
    encoding: 'utf8',
    uid,
  })
  expect(status).toBe(1)
  return stderr
}

test.skipIf(!mayRun).each([
  ['a file that only others may write', 'server.db', 0o444],
  ['a folder that only others may write', 'pictures/photos', 0o555],
  ['a photo that only others may read', 'pictures/photos/1.jpg', 0],
])('%s is named, and nobody is told to begin anew', (_what, name, mode) => {
  const path = join(folder, name)
  mkdirSync(join(folder, 'pictures/photos'), { recursive: true })
  if (name !== 'pictures/photos') writeFileSync(path, '')
  for (const file of ['', 'pictures', 'pictures/photos', name])
    if (uid) chownSync(join(folder, file), uid, uid)
  chmodSync(path, mode)
  const said = start()
  expect(said).toContain(path)
  expect(said.trim().split('\n')).toHaveLength(1)
  expect(said).not.toMatch(/reset|DATA_DIR/)
})

test.skipIf(!mayRun)('a link to a disk that is missing is no new beginning', () => {
  if (uid) chownSync(folder, uid, uid)
  symlinkSync(join(folder, 'disk'), join(folder, 'data'))
  expect(start(join(folder, 'data'))).toContain('Is its disk connected?')
})

test.each([
  ['token.key', ''],
  ['push-keys.json', ''],
  ['push-keys.json', '{"publicKey":"BPx'],
])('half a %s is named and not used: %s', async (name, content) => {
  await (await startTestServer({}, folder)).close()
  writeFileSync(join(folder, name), content)
  await expect(startTestServer({}, folder)).rejects.toThrow(`${join(folder, name)} is empty`)
})
