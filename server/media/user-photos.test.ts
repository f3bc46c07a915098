import { expect, test } from 'vitest'
import type { Database } from '../store/database'
import type { Pictures } from './pictures'
import { UserPhotos } from './user-photos'

test('deleting thousands of photos leaves threads for other requests', async () => {
  const lost = Array.from({ length: 100 }, (_, index) => ({ photo: `photos/${index}.jpg` }))
  let pendingCount = 0
  let maxPendingCount = 0
  const removed: string[] = []
  const pictures = {
    removePhoto: async (photo: string) => {
      maxPendingCount = Math.max(maxPendingCount, ++pendingCount)
      await new Promise(setImmediate)
      pendingCount--
      removed.push(photo)
    },
  } as Pictures
  const db = { all: () => lost, run: () => 1 } as unknown as Database
  await new UserPhotos(db, pictures, []).removeUnreferenced()
  expect(removed).toHaveLength(lost.length)
  // Node reads and deletes files in four threads. One of them must stay free for other requests.
  expect(maxPendingCount).toBeLessThan(4)
})
