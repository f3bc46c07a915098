import { createHash } from 'node:crypto'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { failOffline, testServices } from '../../core/testing'
import { discardPhoto, watchDiscardedPhotos } from './discard-photo'
import { DeleteUserCraft, CraftByBuildableId } from './operations.generated'
import { pendingPhotos } from './pending-photos'

const key = 'ann idea fox'
const page = { name: '/feed', args: {} } as const
const photo = new Blob(['a face'])
const variables = {
  buildable_id: 'fox',
  photo_hash: createHash('sha256').update('a face').digest('base64url'),
}

beforeEach(() => {
  const entries = new Map<string, Response>()
  const cache = {
    keys: async () => [...entries.keys()].map((url) => ({ url })),
    match: async (url: string) => entries.get(url)?.clone(),
    put: async (url: string, response: Response) => void entries.set(url, response),
    delete: async (url: string) => entries.delete(url),
  }
  vi.stubGlobal('caches', { open: async () => cache })
})
afterEach(() => void vi.unstubAllGlobals())

/** The server has posted the photo, but its response was lost. */
function openApp() {
  const services = { ...testServices(), auth: { state: { userId: 'ann' } } as never }
  const server = { isOffline: false, post: { id: 'post 1', buildable: { id: 'fox' } } as object | null }
  services.mockOperation(CraftByBuildableId, () =>
    server.isOffline ? failOffline() : { user_buildable_craft: server.post },
  )
  services.mockOperation(DeleteUserCraft, () => {
    server.post = null
    return { delete_pom_user_craft: { deleted: true } }
  })
  return { services, server }
}

it.each(['is offline', 'is still saving the photo'])(
  'deletes the post of a discarded photo later if the server %s',
  async (reason) => {
    const { services, server } = openApp()
    const { post } = server
    if (reason === 'is offline') server.isOffline = true
    else server.post = null
    await pendingPhotos.save(key, photo, page)
    await discardPhoto(services, key)
    await vi.waitFor(() => expect(services.requestsOf(CraftByBuildableId)).toMatchObject([variables]))
    expect(await pendingPhotos.findByUser('ann')).toBe(undefined)

    Object.assign(server, { isOffline: false, post })
    watchDiscardedPhotos(services)
    await vi.waitFor(() => expect(services.requestsOf(DeleteUserCraft)).toEqual([{ craft_id: 'post 1' }]))
    await vi.waitFor(async () => expect(await pendingPhotos.findDiscarded('ann')).toEqual([]))
  },
)

it('keeps the post if the user chooses the same photo again', async () => {
  const { services, server } = openApp()
  server.isOffline = true
  await pendingPhotos.save(key, photo, page)
  await discardPhoto(services, key)
  expect(await pendingPhotos.findDiscarded('ann')).toHaveLength(1)
  await pendingPhotos.save(key, photo, page)
  expect(await pendingPhotos.findDiscarded('ann')).toEqual([])
})
