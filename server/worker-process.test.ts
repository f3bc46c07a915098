import { fork } from 'node:child_process'
import { once } from 'node:events'
import { fileURLToPath } from 'node:url'
import { expect, test } from 'vitest'
import { WorkerProcess } from './worker-process'

const file = new URL('testing/worker-process-program.js', import.meta.url)
const createWorker = (timeoutMs: number, idleTimeoutMs: number) =>
  new WorkerProcess<number, number>({ file, timeoutMs, idleTimeoutMs })
const isAlive = (processId: number | undefined) => {
  try {
    return process.kill(processId!, 0)
  } catch {
    return false
  }
}

test('a worker process ends when it is idle, and starts again for the next request', async () => {
  const worker = createWorker(60_000, 200)
  const first = await worker.request(0)
  await expect.poll(() => isAlive(first)).toBe(false)
  const [second, third] = await Promise.all([worker.request(0), worker.request(400)])
  expect(second).not.toBe(first)
  expect(third, 'a busy process is not idle').toBe(second)
  await worker.close()
  expect(isAlive(second)).toBe(false)
  expect(await worker.request(0)).toBeUndefined()
})

test('a request that crashes the process or takes too long has no result, but the next one has', async () => {
  const worker = createWorker(60_000, 60_000)
  const first = await worker.request(0)
  expect(await worker.request(-1)).toBeUndefined()
  const second = await worker.request(0)
  expect(second).toBeGreaterThan(0)
  expect(second).not.toBe(first)
  const withShortTimeout = createWorker(1000, 60_000)
  expect(await withShortTimeout.request(60_000)).toBeUndefined()
  await Promise.all([worker.close(), withShortTimeout.close()])
})

test.each(['bricks/recognition/process.ts', 'media/decode-photo.js'])(
  'a worker process ends with the server, even while it is still loading: %s',
  async (name) => {
    const execArgv = ['--import', 'tsx', '--expose-gc']
    const processes = [0, 300, 1000].map(async (delayMs) => {
      const worker = fork(fileURLToPath(new URL(name, import.meta.url)), ['1'], { execArgv })
      const ended = once(worker, 'exit')
      await new Promise((resolve) => setTimeout(resolve, delayMs))
      worker.disconnect()
      await ended
    })
    await Promise.all(processes)
  },
  120_000, // long enough for busy machines
)
