import { expect, test, vi } from 'vitest'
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

test('a photo that can not be deleted keeps no other photo on the disk, and no account from being deleted', async () => {
  const lost = new Set(['photos/1.jpg', 'photos/2.jpg', 'photos/3.jpg'])
  const pictures = {
    removePhoto: async (photo: string) => {
      if (photo === 'photos/2.jpg') throw new Error('EPERM')
    },
  } as Pictures
  const db = {
    all: () => [...lost].map((photo) => ({ photo })),
    run: (_sql: string, photo: string) => Number(lost.delete(photo)),
  } as unknown as Database
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  await new UserPhotos(db, pictures, []).removeUnreferenced()
  expect(log).toHaveBeenCalledOnce()
  log.mockRestore()
  expect([...lost]).toEqual(['photos/2.jpg'])
})
