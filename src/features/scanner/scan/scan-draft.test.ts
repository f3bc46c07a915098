import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { toPileInfo } from '../../../core/models/user-parts-info'
import { deleteCachedPhotos } from '../../../core/storage/image-cache'
import { browserDrafts } from './scan-draft'
import { initialScan } from './scanner-state'

beforeEach(() => {
  const caches = new Map<string, Map<string, Response>>()
  vi.stubGlobal('caches', {
    keys: async () => [...caches.keys()],
    has: async (name: string) => caches.has(name),
    delete: async (name: string) => caches.delete(name),
    open: async (name: string) => {
      const cache = caches.get(name) ?? new Map<string, Response>()
      caches.set(name, cache)
      return {
        match: async (path: string) => cache.get(path)?.clone(),
        put: async (path: string, response: Response) => void cache.set(path, response),
      }
    },
  })
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

const scan = {
  ...initialScan,
  mode: 'single',
  status: 'finish',
  isPhotoKept: false,
  pocketNumber: 0,
  pocketName: '',
  needsPocketNumber: false,
  pile: toPileInfo(12, 'pile', { scanDate: new Date(), isDemo: false }),
} as const
const photo = new Blob(['pile'])
const quickPlay = { mode: 'single', isDemo: false } as const

it('restores a scan unchanged, and only for the mode that it was made in', async () => {
  const pocket = { ...scan, mode: 'multiscan', pocketNumber: 7 } as const
  for (const each of [scan, pocket]) await browserDrafts.save({ scan: each, photo })
  expect(await browserDrafts.read({ mode: 'single', isDemo: true })).toBe(undefined)
  const draft = await browserDrafts.read(quickPlay)
  expect([draft!.scan, await draft!.photo.text()]).toEqual([scan, 'pile'])
  await browserDrafts.delete(quickPlay)
  expect(await browserDrafts.read(quickPlay)).toBe(undefined)
  expect((await browserDrafts.read(pocket))!.scan).toEqual(pocket)
})

const passHours = (count: number) => () => void vi.setSystemTime(Date.now() + count * 60 * 60 * 1000)

const interrupted = { status: 'preparing' } as const
const waiting = { status: 'error', isPhotoKept: true } as const

it.each([
  ['that was finished half an hour ago is deleted', { status: 'finish' }, passHours(0.5), false],
  ['that was interrupted yesterday is deleted', interrupted, passHours(25), false],
  ['that has waited for the network for a week is restored', waiting, passHours(7 * 24), true],
  ['is deleted when the user signs out', waiting, deleteCachedPhotos, false],
] as const)('a scan %s', async (_title, state, waitOrSignOut, isRestored) => {
  vi.useFakeTimers({ toFake: ['Date'] })
  await browserDrafts.save({ scan: { ...scan, ...state }, photo })
  await waitOrSignOut()
  expect((await browserDrafts.read(quickPlay)) !== undefined).toBe(isRestored)
})
