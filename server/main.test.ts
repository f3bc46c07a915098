import { spawn, type ChildProcess } from 'node:child_process'
import { existsSync, mkdtempSync, rmSync, statSync } from 'node:fs'
import { createConnection } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { GetCollectionFeed } from '../src/features/collection/operations.generated'
import { UpdatePoMUserSetCount } from '../src/features/ideas/idea-page/operations.generated'
import { world } from './bricks/world'
import { Client, signIn, startTestServer } from './testing/test-server'

const { set } = [...world().ideas.values()].find(({ type }) => type === 'pom_set')!

test.concurrent.each([100, 200, 300])(
  'loses nothing that it answered when it is killed after %i ms in the middle of writing',
  async (life) => {
    const { folder, process, url } = await startProcess()
    const { token } = await signIn(url)
    const killed = new Promise((resolve) => process.once('exit', resolve))
    const client = new Client(url, token)
    let kept = 0
    try {
      for (;;) {
        const next = (kept % 100) + 1
        await client.ask(UpdatePoMUserSetCount, { set_num: set!.number, set_count: next })
        if (!kept) setTimeout(() => process.kill('SIGKILL'), life)
        kept = next
      }
    } catch {
      await killed
    }
    const server = await startTestServer({}, folder)
    const { user } = await new Client(server.url, token).ask(GetCollectionFeed, {
      cursor: '',
      limit: 1,
      width: 300,
    })
    // The last request may have been kept without its answer getting through.
    expect([kept, (kept % 100) + 1]).toContain(user!.rbr_sets!.edges![0]!.user_inventory_count!)
    await server.close()
    rmSync(folder, { recursive: true, force: true })
  },
  180_000,
)

test.concurrent('ends in good order when asked, whatever half a request says', async () => {
  const { folder, process, url } = await startProcess()
  const socket = createConnection(Number(new URL(url).port), '127.0.0.1', () =>
    socket.write('POST /graphql HTTP/1.1\r\nHost: a\r\n'),
  )
  socket.on('error', () => socket.destroy())
  const ended = new Promise((resolve) => process.once('exit', resolve))
  // Being told twice is no reason to break off.
  process.kill('SIGTERM')
  process.kill('SIGINT')
  expect(await ended).toBe(0)
  expect(statSync(folder).mode & 0o077).toBe(0)
  expect(existsSync(join(folder, 'server.db-wal'))).toBe(false)
  rmSync(folder, { recursive: true, force: true })
}, 180_000)

/** The real program, with a folder of its own. */
async function startProcess(): Promise<{ folder: string; process: ChildProcess; url: string }> {
  const folder = mkdtempSync(join(tmpdir(), 'server-process-'))
  const child = spawn(process.execPath, ['--import', 'tsx', 'server/main.ts'], {
    env: { ...process.env, PORT: '0', DATA_DIR: folder },
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  const url = await new Promise<string>((resolve, reject) => {
    child.stdout.on('data', (text: Buffer) => {
      const ready = /Ready: (\S+)/.exec(text.toString())
      if (ready) resolve(ready[1]!)
    })
    child.once('exit', () => reject(new Error('The server did not start')))
  })
  return { folder, process: child, url }
}
