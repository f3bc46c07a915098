import { fork, type ForkOptions } from 'node:child_process'
import { once } from 'node:events'
import { readFileSync } from 'node:fs'
import { expect, test, vi } from 'vitest'
import { createRecogniser, UnreadablePhoto } from './index'

vi.setConfig({ testTimeout: 120_000 }) // a busy machine

const photo = readFileSync(new URL('../samples/01.jpg', import.meta.url))

test('gives its memory back when nobody has asked for a while, and starts anew', async () => {
  const tired = createRecogniser({ workers: 1, rest: 100 })
  const processes = () => process.getActiveResourcesInfo().filter((name) => name === 'ProcessWrap').length
  // Those of the tests before may still be ending.
  await expect.poll(processes).toBe(0)
  for (let pause = 0; pause < 2; pause++) {
    await expect(tired.recognise(Buffer.alloc(0))).rejects.toBeInstanceOf(UnreadablePhoto)
    expect(processes()).toBe(1)
    await expect.poll(processes, { timeout: 10_000 }).toBe(0)
  }

  // Not while it works, whatever was over before.
  const broken = [1, 2].map(() => tired.recognise(Buffer.alloc(0)))
  await Promise.allSettled(broken)
  expect((await tired.recognise(photo)).length).toBeGreaterThan(0)
  await tired.close()
})

test('takes no more photos than it can look at while somebody waits, and tells those who wait when it ends', async () => {
  const small = createRecogniser({ workers: 1 })
  const photos = Promise.allSettled(Array.from({ length: 40 }, () => small.recognise(photo)))
  await small.close()
  const reasons = (await photos).map((answer) => answer.status === 'rejected' && String(answer.reason))
  expect(reasons.filter((reason) => reason === 'Error: Recognising was ended')).toHaveLength(36)
  expect(
    reasons.filter((reason) => reason === 'Error: Too many photos are waiting to be recognised'),
  ).toHaveLength(4)
  await expect(small.recognise(Buffer.alloc(0)), 'after it was lost').rejects.toThrow(UnreadablePhoto)
  await small.close()
})

test('ends with the server, even while it is still loading', async () => {
  const options = { cwd: new URL('.', import.meta.url), execArgv: ['--import', 'tsx', '--expose-gc'] }
  const processes = [0, 300, 1000].map(async (life) => {
    const aside = fork('process.ts', ['1'], options as ForkOptions)
    const ended = once(aside, 'exit')
    await new Promise((resolve) => setTimeout(resolve, life))
    aside.disconnect()
    await ended
  })
  await Promise.all(processes)
})
