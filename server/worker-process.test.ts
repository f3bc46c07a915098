import { fork } from 'node:child_process'
import { once } from 'node:events'
import { fileURLToPath } from 'node:url'
import { expect, test } from 'vitest'
import { WorkerProcess } from './worker-process'

const file = new URL('testing/worker-process-program.js', import.meta.url)
const start = (patience: number, rest: number) =>
  new WorkerProcess<number, number>({ file, timeoutMs: patience, idleTimeoutMs: rest })
const isAlive = (program: number | undefined) => {
  try {
    return process.kill(program!, 0)
  } catch {
    return false
  }
}

test('a process beside the server ends when nobody has asked for a while, and starts anew', async () => {
  const aside = start(60_000, 200)
  const first = await aside.request(0)
  await expect.poll(() => isAlive(first)).toBe(false)
  const [second, again] = await Promise.all([aside.request(0), aside.request(400)])
  expect(second).not.toBe(first)
  expect(again, 'not while it works').toBe(second)
  await aside.close()
  expect(isAlive(second)).toBe(false)
  expect(await aside.request(0)).toBeUndefined()
})

test('what ends it, or takes too long, has no answer, and the next one has', async () => {
  const aside = start(60_000, 60_000)
  const first = await aside.request(0)
  expect(await aside.request(-1)).toBeUndefined()
  const second = await aside.request(0)
  expect(second).toBeGreaterThan(0)
  expect(second).not.toBe(first)
  const impatient = start(1000, 60_000)
  expect(await impatient.request(60_000)).toBeUndefined()
  await Promise.all([aside.close(), impatient.close()])
})

test.each(['bricks/recognition/process.ts', 'media/decode-photo.js'])(
  'ends with the server, even while it is still loading: %s',
  async (name) => {
    const execArgv = ['--import', 'tsx', '--expose-gc']
    const processes = [0, 300, 1000].map(async (life) => {
      const aside = fork(fileURLToPath(new URL(name, import.meta.url)), ['1'], { execArgv })
      const ended = once(aside, 'exit')
      await new Promise((resolve) => setTimeout(resolve, life))
      aside.disconnect()
      await ended
    })
    await Promise.all(processes)
  },
  120_000, // for busy machines
)
