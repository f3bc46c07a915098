import { expect, onTestFinished, test, vi } from 'vitest'
import type { GraphQLError } from 'graphql'
import { Queue } from './queue'

/** Runs tasks that finish when the test says so, and records them. */
function observe(queue: Queue) {
  const started: string[] = []
  const refused: string[] = []
  const ends: (() => void)[] = []
  return {
    started,
    refused,
    ask: async (name: string) => {
      const [address, account] = name.split(' ') as [string, string]
      const work = () => new Promise<void>((end) => (started.push(name), ends.push(end)))
      queue
        .run({ address, account }, work)
        .catch(({ extensions }: GraphQLError) => refused.push(`${name}: ${String(extensions.code)}`))
      await new Promise(setImmediate)
    },
    endOne: async () => {
      ends.shift()?.()
      await new Promise(setImmediate)
    },
  }
}

test('gives places in turns to addresses, and within an address to its accounts', async () => {
  const { started, ask, endOne } = observe(new Queue(1))
  for (const name of ['school ann 1', 'school ann 2', 'school ann 3', 'school ben 1']) await ask(name)
  await endOne()
  expect(started, 'whoever is alone is not kept waiting by turns').toEqual(['school ann 1', 'school ben 1'])
  await ask('home eve 1')
  expect(started.at(-1), 'a newcomer waits for nobody').toBe('home eve 1')
  for (const name of ['home eve 2', 'cafe kim 1']) await ask(name)
  for (let i = 0; i < 4; i++) await endOne()
  expect(started.slice(3)).toEqual(['cafe kim 1', 'school ann 2', 'home eve 2', 'school ann 3'])
})

test('lets those whose work took long keep only each other waiting', async () => {
  vi.useFakeTimers({ toFake: ['performance', 'setTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const { started, ask, endOne } = observe(new Queue(1, Infinity, 3000))
  for (const name of ['a 1 x', 'b 1 x', 'a 1 y', 'b 1 y']) await ask(name)
  vi.advanceTimersByTime(5000)
  for (let i = 0; i < 2; i++) await endOne()
  expect(started).toEqual(['a 1 x', 'b 1 x', 'a 1 y'])
  await ask('home eve 1')
  expect(started.at(-1)).toBe('home eve 1')
})

test('takes a place back from whoever has most when there are too many', async () => {
  const { refused, ask } = observe(new Queue(1, 6))
  for (const name of ['a 1 x', 'a 1 y', 'a 2 x', 'a 2 y', 'a 2 z', 'b 1 x', 'c 1 x', 'c 1 y']) await ask(name)
  expect(refused).toEqual(['a 2 z: TOO_BUSY', 'a 2 y: TOO_BUSY'])
})
