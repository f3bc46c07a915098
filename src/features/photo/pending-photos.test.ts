import { expect, it, vi } from 'vitest'
import { pendingPhotos, postedPhotos } from './pending-photos'

it('moves and deletes pending photos together with their account', async () => {
  const entries = new Map<string, Response>()
  const urlOf = (path: string) => new URL(path, 'https://our.site').href
  const cache = {
    keys: async () => [...entries.keys()].map((url) => ({ url })),
    match: async (path: string) => entries.get(urlOf(path))?.clone(),
    put: async (path: string, photo: Response) => void entries.set(urlOf(path), photo),
    delete: async (path: string) => entries.delete(urlOf(path)),
  }
  vi.stubGlobal('caches', { open: async () => cache })
  await pendingPhotos.save('anonymous idea fox', new Blob(['fox']))
  await pendingPhotos.save('other idea owl', new Blob(['owl']))
  await pendingPhotos.moveToUser('anonymous', 'frida')
  expect(await (await pendingPhotos.read('frida idea fox'))?.text()).toBe('fox')
  expect(await pendingPhotos.read('anonymous idea fox')).toBe(undefined)
  expect(await (await pendingPhotos.read('other idea owl'))?.text()).toBe('owl')

  // After a restart, the app finds the photo together with the page for posting it.
  const page = { name: '/feed', args: { ideaName: 'Füchslein' } } as const
  expect(await pendingPhotos.findByUser('frida')).toBe(undefined)
  await pendingPhotos.save('anonymous idea elk', new Blob(['elk']), page)
  await pendingPhotos.moveToUser('anonymous', 'frida')
  const pendingPhoto = await pendingPhotos.findByUser('frida')
  expect([await pendingPhoto!.photo.text(), pendingPhoto!.page]).toEqual(['elk', page])
  expect(await pendingPhotos.findByUser('anonymous')).toBe(undefined)

  vi.stubGlobal('sessionStorage', { getItem: () => null, setItem() {} })
  await postedPhotos.save('frida idea bee', new Blob(['bee']))
  await pendingPhotos.deleteByUser('frida')
  expect([...entries.keys()]).toEqual(['https://our.site/photos-to-post/other%20idea%20owl'])
  vi.unstubAllGlobals()
})

it('a photo is kept until a reload, and an account can be deleted, where the browser blocks storage', async () => {
  vi.stubGlobal('caches', { open: () => Promise.reject(new Error('Access is denied')) })
  await pendingPhotos.save('frida idea fox', new Blob(['fox']))
  expect(await (await pendingPhotos.read('frida idea fox'))?.text()).toBe('fox')
  await pendingPhotos.delete('frida idea fox')
  expect(await pendingPhotos.read('frida idea fox')).toBe(undefined)
  await pendingPhotos.deleteByUser('frida')
  expect(await pendingPhotos.findByUser('frida')).toBe(undefined)
  vi.unstubAllGlobals()
})
