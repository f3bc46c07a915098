import { expect, it, vi } from 'vitest'
import { waitingPhotos } from './waiting-photos'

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
  await waitingPhotos.keep('nobody idea fox', new Blob(['fox']))
  await waitingPhotos.keep('other idea owl', new Blob(['owl']))
  await waitingPhotos.handOver('nobody', 'frida')
  expect(await (await waitingPhotos.read('frida idea fox'))?.text()).toBe('fox')
  expect(await waitingPhotos.read('nobody idea fox')).toBe(undefined)
  expect(await (await waitingPhotos.read('other idea owl'))?.text()).toBe('owl')

  // The next start leads to where one waits.
  const page = { name: '/feed', args: { ideaName: 'Füchslein' } } as const
  expect(await waitingPhotos.findOf('frida')).toBe(undefined)
  await waitingPhotos.keep('nobody idea elk', new Blob(['elk']), page)
  await waitingPhotos.handOver('nobody', 'frida')
  const waiting = await waitingPhotos.findOf('frida')
  expect([await waiting!.photo.text(), waiting!.page]).toEqual(['elk', page])
  expect(await waitingPhotos.findOf('nobody')).toBe(undefined)

  await waitingPhotos.forgetAllOf('frida')
  expect([...kept.keys()]).toEqual(['https://our.site/photos-to-post/other%20idea%20owl'])
  vi.unstubAllGlobals()
})

it('lets an account go also where the browser keeps nothing', async () => {
  vi.stubGlobal('caches', { open: () => Promise.reject(new Error('Access is denied')) })
  await waitingPhotos.forgetAllOf('frida')
  expect(await waitingPhotos.findOf('frida')).toBe(undefined)
  vi.unstubAllGlobals()
})
