import { existsSync, mkdtempSync, rmSync, statSync } from 'node:fs'
import { createConnection } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { GetCollectionFeed } from '../src/features/collection/operations.generated'
import { UpdatePoMUserSetCount } from '../src/features/ideas/idea-page/operations.generated'
import { world } from './bricks/world'
import { spawnServer } from './testing/spawn-server'
import { TestClient, signIn, startTestServer } from './testing/test-server'

const newFolder = () => mkdtempSync(join(tmpdir(), 'server-program-'))
const { set } = [...world().ideas.values()].find(({ type }) => type === 'pom_set')!

const isWindows = process.platform === 'win32'

test.concurrent.each([100, 200, 300])(
  'a server that is killed after %i ms of writing loses no change that it has confirmed',
  async (lifeMs) => {
    const folder = newFolder()
    const { program, url } = await spawnServer(folder)
    const { token } = await signIn(url)
    const killed = new Promise((resolve) => program.once('exit', resolve))
    const client = new TestClient(url, token)
    let confirmedCount = 0
    try {
      for (;;) {
        const next = (confirmedCount % 100) + 1
        await client.request(UpdatePoMUserSetCount, { set_num: set!.number, set_count: next })
        if (!confirmedCount) setTimeout(() => program.kill('SIGKILL'), lifeMs)
        confirmedCount = next
      }
    } catch {
      await killed
    }
    const server = await startTestServer({}, folder)
    const { user } = await new TestClient(server.url, token).request(GetCollectionFeed, {
      cursor: '',
      limit: 1,
      width: 300,
    })
    // The last change may have been saved without its response reaching the client.
    expect([confirmedCount, (confirmedCount % 100) + 1]).toContain(
      user!.rbr_sets!.edges![0]!.user_inventory_count!,
    )
    await server.close()
    rmSync(folder, { recursive: true, force: true })
  },
  180_000,
)

test.concurrent('shuts down cleanly despite an incomplete request', async (context) => {
  context.skip(isWindows, 'Windows has no signals that let a process shut down')
  const folder = newFolder()
  const { program, url } = await spawnServer(folder)
  const socket = createConnection(Number(new URL(url).port), '127.0.0.1', () =>
    socket.write('POST /graphql HTTP/1.1\r\nHost: a\r\n'),
  )
  socket.on('error', () => socket.destroy())
  const ended = new Promise((resolve) => program.once('exit', resolve))
  // A second signal must not interrupt the shutdown.
  program.kill('SIGTERM')
  program.kill('SIGINT')
  expect(await ended).toBe(0)
  expect(statSync(folder).mode & 0o077).toBe(0)
  expect(existsSync(join(folder, 'server.db-wal'))).toBe(false)
  rmSync(folder, { recursive: true, force: true })
}, 180_000)
