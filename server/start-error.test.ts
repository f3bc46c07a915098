import { spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { chmodSync, chownSync, mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { afterAll, expect, test } from 'vitest'
import { startTestServer } from './testing/test-server'

const folders: string[] = []
afterAll(() => folders.forEach((folder) => rmSync(folder, { recursive: true, force: true })))

/**
 * If the tests run as root, they start the server as the user "nobody", because root ignores file
 * permissions.
 */
const isRoot = process.getuid?.() === 0
const uid = isRoot ? 65_534 : undefined
/**
 * Whether these tests can run. Windows has no such file permissions, and "nobody" may be unable to read this
 * project.
 */
const mayRun =
  process.platform !== 'win32' &&
  spawnSync(process.execPath, ['--import', 'tsx', '--eval', ''], { uid }).status === 0

function newFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'start-test-'))
  folders.push(folder)
  if (uid) chownSync(folder, uid, uid)
  return folder
}

/** Returns the error output of a server that fails to start. */
async function start(dataFolder: string): Promise<string> {
  const server = spawn(process.execPath, ['--import', 'tsx', 'server/main.ts'], {
    env: { ...process.env, PORT: '0', DATA_DIR: dataFolder },
    uid,
  })
  const [output, [status]] = await Promise.all([text(server.stderr), once(server, 'exit')])
  expect(status).toBe(1)
  return output
}

test.skipIf(!mayRun).concurrent.each([
  ['a file that this user may not write', 'server.db', 0o444],
  ['a folder that this user may not write', 'pictures/photos', 0o555],
  ['a photo that this user may not read', 'pictures/photos/1.jpg', 0],
])('the error names %s, and does not suggest to start from scratch', async (_what, name, mode) => {
  const folder = newFolder()
  const path = join(folder, name)
  mkdirSync(join(folder, 'pictures/photos'), { recursive: true })
  if (name !== 'pictures/photos') writeFileSync(path, '')
  for (const file of ['pictures', 'pictures/photos', name]) if (uid) chownSync(join(folder, file), uid, uid)
  chmodSync(path, mode)
  const output = await start(folder)
  expect(output).toContain(path)
  expect(output.trim().split('\n')).toHaveLength(1)
  expect(output).not.toMatch(/reset|DATA_DIR/)
})

test
  .skipIf(!mayRun)
  .concurrent('the server does not start if the data folder links to a missing disk', async () => {
    const folder = newFolder()
    symlinkSync(join(folder, 'disk'), join(folder, 'data'))
    expect(await start(join(folder, 'data'))).toContain('Is its disk connected?')
  })

test.skipIf(!mayRun).concurrent('a corrupted database is reported in one sentence', async () => {
  const folder = newFolder()
  writeFileSync(join(folder, 'server.db'), 'no database'.repeat(1000), { mode: 0o666 })
  if (uid) chownSync(join(folder, 'server.db'), uid, uid)
  expect(await start(folder)).toMatch(/^The data can't be read: .*\n$/)
})

// Skipped on Windows, where the database can't be opened again before all its prepared statements are
// released.
test.skipIf(process.platform === 'win32').each([
  ['token.key', ''],
  ['push-keys.json', ''],
  ['push-keys.json', '{"publicKey":"BPx'],
])('an incomplete %s is reported and not used: %s', async (name, content) => {
  const folder = newFolder()
  await (await startTestServer({}, folder)).close()
  writeFileSync(join(folder, name), content)
  await expect(startTestServer({}, folder)).rejects.toThrow(`${join(folder, name)} is empty`)
})
