import { expect, test } from 'vitest'
import { OperationQueues } from './operation-queues'

test.each([
  { who: 'one user', users: 1, addresses: 1, expected: 20 },
  { who: 'many users of an address', users: 10, addresses: 1, expected: 60 },
  { who: 'users of several addresses', users: 10, addresses: 5, expected: 200 },
])('runs $expected operations of $who at the same time', async ({ users, addresses, expected }) => {
  const queues = new OperationQueues()
  let running = 0
  let maxRunning = 0
  const operations = Array.from({ length: 300 }, (_, index) =>
    queues.run(`user ${index % users}`, `address ${index % addresses}`, async () => {
      maxRunning = Math.max(maxRunning, ++running)
      await new Promise((resolve) => setTimeout(resolve, 5))
      running--
    }),
  )
  await Promise.all(operations)
  expect(maxRunning).toBe(expected)
})
