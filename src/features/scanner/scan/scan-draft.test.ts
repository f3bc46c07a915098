import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { toPileInfo } from '../../../core/models/user-parts-info'
import { removePhotos } from '../../../core/storage/images'
import { browserDrafts } from './scan-draft'
import { nothingScanned } from './scanner-state'

beforeEach(() => {
  const kept = new Map<string, Map<string, Response>>()
  vi.stubGlobal('caches', {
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
  ...nothingScanned,
  mode: 'single',
  status: 'finish',
  pocketNumber: 0,
  pocketName: '',
  needsPocketNumber: false,
  pile: toPileInfo(12, 'pile', { scanDate: new Date(), isDemo: false }),
} as const
const photo = new Blob(['pile'])
const quickPlay = { mode: 'single', isDemo: false } as const

it('gives a scan back as it was, once, and only to the scanner that it was made with', async () => {
  await browserDrafts.keep({ scan, photo })
  expect(await browserDrafts.take({ mode: 'multiscan', isDemo: false })).toBe(undefined)
  expect(await browserDrafts.take({ mode: 'single', isDemo: true })).toBe(undefined)
  const draft = await browserDrafts.take(quickPlay)
  expect([draft!.scan, await draft!.photo.text()]).toEqual([scan, 'pile'])
  expect(await browserDrafts.take(quickPlay)).toBe(undefined)
})

it.each([
  ['after a while', () => void vi.setSystemTime(Date.now() + 16 * 60 * 1000)],
  ['to who comes after somebody has signed out', removePhotos],
])('gives none back %s', async (_when, pass) => {
  vi.useFakeTimers({ toFake: ['Date'] })
  await browserDrafts.keep({ scan, photo })
  await pass()
  expect(await browserDrafts.take(quickPlay)).toBe(undefined)
})
