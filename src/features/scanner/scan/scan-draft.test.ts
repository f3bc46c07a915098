import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { toPileInfo } from '../../../core/models/user-parts-info'
import { deleteCachedPhotos } from '../../../core/storage/image-cache'
import { browserDrafts } from './scan-draft'
import { initialScan } from './scanner-state'

beforeEach(() => {
  const kept = new Map<string, Map<string, Response>>()
  vi.stubGlobal('caches', {
    keys: async () => [...kept.keys()],
    has: async (name: string) => kept.has(name),
    delete: async (name: string) => kept.delete(name),
    open: async (name: string) => {
      const cache = kept.get(name) ?? new Map<string, Response>()
      kept.set(name, cache)
      return {
        match: async (path: string) => cache.get(path)?.clone(),
        put: async (path: string, answer: Response) => void cache.set(path, answer),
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

it('gives a scan back as it was, and only to the scanner that it was made with', async () => {
  const pocket = { ...scan, mode: 'multiscan', pocketNumber: 7 } as const
  for (const each of [scan, pocket]) await browserDrafts.save({ scan: each, photo })
  expect(await browserDrafts.read({ mode: 'single', isDemo: true })).toBe(undefined)
  const draft = await browserDrafts.read(quickPlay)
  expect([draft!.scan, await draft!.photo.text()]).toEqual([scan, 'pile'])
  await browserDrafts.delete(quickPlay)
  expect(await browserDrafts.read(quickPlay)).toBe(undefined)
  expect((await browserDrafts.read(pocket))!.scan).toEqual(pocket)
})

const hours = (count: number) => () => void vi.setSystemTime(Date.now() + count * 60 * 60 * 1000)

it.each([
  ['finished half an hour ago', 'finish', hours(0.5), false],
  ['that has waited for a network since yesterday evening', 'preparing', hours(12), true],
  ['that is older', 'preparing', hours(25), false],
  ['of somebody who has signed out', 'preparing', deleteCachedPhotos, false],
] as const)('a scan %s', async (_whose, status, pass, isThere) => {
  vi.useFakeTimers({ toFake: ['Date'] })
  await browserDrafts.save({ scan: { ...scan, status }, photo })
  await pass()
  expect((await browserDrafts.read(quickPlay)) !== undefined).toBe(isThere)
})
