import { expect, it, vi } from 'vitest'
import { pendingPhotos } from './pending-photos'

it('lets photos that wait go where their account goes', async () => {
  const kept = new Map<string, Response>()
  const addressOf = (path: string) => new URL(path, 'https://our.site').href
  const cache = {
    keys: async () => [...kept.keys()].map((url) => ({ url })),
    match: async (path: string) => kept.get(addressOf(path))?.clone(),
    put: async (path: string, photo: Response) => void kept.set(addressOf(path), photo),
    delete: async (path: string) => kept.delete(addressOf(path)),
  }
  vi.stubGlobal('caches', { open: async () => cache })
  await pendingPhotos.save('nobody idea fox', new Blob(['fox']))
  await pendingPhotos.save('other idea owl', new Blob(['owl']))
  await pendingPhotos.moveToUser('nobody', 'frida')
  expect(await (await pendingPhotos.read('frida idea fox'))?.text()).toBe('fox')
  expect(await pendingPhotos.read('nobody idea fox')).toBe(undefined)
  expect(await (await pendingPhotos.read('other idea owl'))?.text()).toBe('owl')

  // The next start leads to where one waits.
  const page = { name: '/feed', args: { ideaName: 'Füchslein' } } as const
  expect(await pendingPhotos.findByUser('frida')).toBe(undefined)
  await pendingPhotos.save('nobody idea elk', new Blob(['elk']), page)
  await pendingPhotos.moveToUser('nobody', 'frida')
  const waiting = await pendingPhotos.findByUser('frida')
  expect([await waiting!.photo.text(), waiting!.page]).toEqual(['elk', page])
  expect(await pendingPhotos.findByUser('nobody')).toBe(undefined)

  await pendingPhotos.deleteByUser('frida')
  expect([...kept.keys()]).toEqual(['https://our.site/photos-to-post/other%20idea%20owl'])
  vi.unstubAllGlobals()
})

it('lets an account go also where the browser keeps nothing', async () => {
  vi.stubGlobal('caches', { open: () => Promise.reject(new Error('Access is denied')) })
  await pendingPhotos.deleteByUser('frida')
  expect(await pendingPhotos.findByUser('frida')).toBe(undefined)
  vi.unstubAllGlobals()
})
