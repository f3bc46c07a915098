import { expect, onTestFinished, test, vi } from 'vitest'
import type { GraphQLError } from 'graphql'
import { Queue } from './queue'

/** Adds tasks to the queue and records when they start. Each task runs until `finishOne` is called. */
function observe(queue: Queue) {
  const started: string[] = []
  const rejected: string[] = []
  const finishers: (() => void)[] = []
  return {
    started,
    rejected,
    add: async (name: string) => {
      const [address, account] = name.split(' ') as [string, string]
      const work = () => new Promise<void>((finish) => (started.push(name), finishers.push(finish)))
      queue
        .run({ address, account }, work)
        .catch(({ extensions }: GraphQLError) => rejected.push(`${name}: ${String(extensions.code)}`))
      await new Promise(setImmediate)
    },
    finishOne: async () => {
      finishers.shift()?.()
      await new Promise(setImmediate)
    },
  }
}

test('addresses take turns, and so do the accounts of an address', async () => {
  const { started, add, finishOne } = observe(new Queue(1))
  for (const name of ['school ann 1', 'school ann 2', 'school ann 3', 'school ben 1']) await add(name)
  await finishOne()
  expect(started, 'the accounts take turns').toEqual(['school ann 1', 'school ben 1'])
  await add('home eve 1')
  expect(started.at(-1), 'an address without a running task starts immediately').toBe('home eve 1')
  for (const name of ['home eve 2', 'cafe kim 1']) await add(name)
  for (let i = 0; i < 4; i++) await finishOne()
  expect(started.slice(3)).toEqual(['cafe kim 1', 'school ann 2', 'home eve 2', 'school ann 3'])
})

test('clients with slow tasks only delay each other', async () => {
  vi.useFakeTimers({ toFake: ['performance', 'setTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const { started, add, finishOne } = observe(new Queue(1, Infinity, 3000))
  for (const name of ['a 1 x', 'b 1 x', 'a 1 y', 'b 1 y']) await add(name)
  vi.advanceTimersByTime(5000)
  for (let i = 0; i < 2; i++) await finishOne()
  expect(started).toEqual(['a 1 x', 'b 1 x', 'a 1 y'])
  await add('home eve 1')
  expect(started.at(-1)).toBe('home eve 1')
})

test('a full queue rejects the last task of the client with the most tasks', async () => {
  const { rejected, add } = observe(new Queue(1, 6))
  for (const name of ['a 1 x', 'a 1 y', 'a 2 x', 'a 2 y', 'a 2 z', 'b 1 x', 'c 1 x', 'c 1 y']) await add(name)
  expect(rejected).toEqual(['a 2 z: TOO_BUSY', 'a 2 y: TOO_BUSY'])
})

test('a full queue rejects an outdated task first', async () => {
  const queue = new Queue(1, 3)
  const work = () => new Promise<void>(() => {})
  let isReplaced = false
  for (const address of ['b', 'c']) void queue.run({ address, account: '' }, work)
  const phone = { address: 'a', account: 'ann' }
  const first = queue.run(phone, work, () => isReplaced)
  isReplaced = true
  void queue.run(phone, work)
  await expect(first).rejects.toMatchObject({ extensions: { code: 'TOO_BUSY' } })
})

test.each([
  ['phones of a school', ['school ann', 'school ben', 'school eve', 'school kim']],
  ['homes', ['a 1', 'b 1', 'c 1', 'd 1']],
])('if the queue is full of %s with one task each, it rejects the last', async (_clients, names) => {
  const { rejected, add } = observe(new Queue(1, 3))
  for (const name of names) await add(name)
  expect(rejected).toEqual([`${names.at(-1)}: TOO_BUSY`])
})
