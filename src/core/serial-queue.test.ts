import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import { expect, it } from 'vitest'
import { createSerialQueue } from './serial-queue'

it('keeps no results of earlier tasks in memory', async () => {
  setFlagsFromString('--expose-gc')
  const collectGarbage = runInNewContext('gc') as () => void
  const enqueue = createSerialQueue()
  const result = new WeakRef(await enqueue(async () => ({ bricks: [] })))
  await enqueue(async () => {})
  // A `WeakRef` holds its object until the current task of the event loop ends.
  await new Promise((resolve) => setTimeout(resolve))
  collectGarbage()
  expect(result.deref()).toBeUndefined()
})
