import { expect, it, vi } from 'vitest'
import { ApiError } from '../../core/api/api'
import { CraftPhotoBloc } from './photo-bloc'

const photoStore = (photos: Map<string, Blob>) => ({
  read: async (key: string) => photos.get(key),
  save: async (key: string, photo: Blob) => void photos.set(key, photo),
  delete: async (key: string) => void photos.delete(key),
})

/** Fakes a device that stores photos, and a server that can be offline or return errors. */
function createDevice() {
  const [pending, posted] = [new Map<string, Blob>(), new Map<string, Blob>()]
  const server = {
    isOffline: false,
    errorCode: undefined as string | undefined,
    received: [] as Blob[],
    beforeResponse: async () => {},
  }
  const device = {
    openCamera: async () => ({
      close() {},
      firstFrame: Promise.resolve(),
      onLost() {},
      takePhoto: async () => ({}),
    }),
    preparePhoto: vi.fn(
      async (_source: unknown, options: object, preview?: { show: (still: object) => void }) => {
        preview?.show({ close() {} })
        return new Blob([JSON.stringify(options)])
      },
    ),
    pendingPhotos: photoStore(pending),
    postedPhotos: photoStore(posted),
  }
  const sounds = {
    playSoundEffect: vi.fn(),
    playHapticFeedback() {},
    preload() {},
    startAmbienceLoop: vi.fn(),
    stopAmbienceLoop: vi.fn(),
  }
  const save = async (photo: Blob) => {
    await server.beforeResponse()
    if (server.isOffline) throw new ApiError('Away', 'offline')
    if (server.errorCode) throw new ApiError('No', 'refused', server.errorCode)
    return server.received.push(photo)
  }
  const remove = async () => {
    if (server.isOffline) throw new ApiError('Away', 'offline')
  }
  const user = { id: 'ann' }
  const open = () =>
    new CraftPhotoBloc(
      { sounds: sounds as never },
      {
        get key() {
          return `${user.id} fox`
        },
        page: { name: '/feed', args: {} },
        savedSound: 'posted',
        save,
        findSaved: async () => {
          if (server.isOffline) throw new ApiError('Away', 'offline')
          return server.received.length
        },
        remove,
      },
      device as never,
    )
  return { user, open, pending, posted, server, device, sounds }
}

it('saves a photo that could not be posted, and posts it once after a restart', async () => {
  const { open, pending, posted, server, sounds } = createDevice()
  const photo = open()
  await photo.opened()
  await photo.photoTakeRequested()
  server.isOffline = true
  expect(await photo.photoSubmitted()).toBe('error')
  expect(photo.state).toMatchObject({ postStatus: 'error', posted: null, status: 'captureSuccess' })
  expect(sounds.playSoundEffect).not.toHaveBeenCalledWith('posted', expect.anything())
  photo.close()

  server.isOffline = false
  const pendingPhoto = pending.get('ann fox')
  const reopened = open()
  await reopened.opened()
  expect(reopened.state).toMatchObject({ postStatus: 'error', status: 'captureSuccess' })
  // From the moment it appears as posted, the photo can be restored.
  reopened.on('posted', (shown) => shown && expect(posted.size).toBe(1))
  await Promise.all([reopened.photoSubmitted(), reopened.photoSubmitted()])
  expect(reopened.state).toMatchObject({ postStatus: 'success', posted: { saved: 1 } })
  expect([server.received.length, pending.size, posted.size]).toEqual([1, 0, 1])
  // The same bytes must be sent again. By them, the server recognises a photo that it has already received.
  expect(server.received[0]).toBe(pendingPhoto)

  // If the browser has discarded the page, for example while the user was sharing the photo in another app,
  // the reopened page shows the posted photo again.
  vi.stubGlobal('createImageBitmap', async () => ({ close() {} }))
  server.isOffline = true
  const offline = open()
  await offline.opened()
  expect(offline.state).toMatchObject({ postStatus: 'error', posted: { photo: pendingPhoto }, camera: null })
  server.isOffline = false
  const shared = open()
  await shared.opened()
  expect(shared.state).toMatchObject({ postStatus: 'success', posted: { saved: 1 }, camera: null })
  shared.close()
  expect(posted.size).toBe(0)
  vi.unstubAllGlobals()

  server.isOffline = true
  await expect(reopened.deletePostedPhoto()).rejects.toThrow(ApiError)
  expect(reopened.state.posted).not.toBe(null)
  server.isOffline = false
  await reopened.deletePostedPhoto()
  expect(reopened.state).toMatchObject({ status: 'ready', posted: null, postStatus: 'initial' })
})

it.each([false, true])(
  'shows a running upload when the page is opened again (offline: %s)',
  async (isOffline) => {
    vi.stubGlobal('createImageBitmap', async () => ({ close() {} }))
    const { open, pending, server } = createDevice()
    const first = open()
    await first.opened()
    await first.photoTakeRequested()
    first.photoRotated()
    let finishUpload = () => {}
    server.beforeResponse = () => new Promise((resolve) => (finishUpload = resolve))
    const outcome = first.photoSubmitted()
    await vi.waitFor(() => expect(pending.size).toBe(1))
    first.close()

    const second = open()
    const opening = second.opened()
    await second.retakeRequested()
    expect(second.state).toMatchObject({ postStatus: 'loading', status: 'captureSuccess', quarterTurns: 1 })
    expect(pending.size).toBe(1)
    server.isOffline = isOffline
    finishUpload()
    await opening
    expect(await outcome).toBe(isOffline ? 'error' : 'saved')
    expect(second.state.postStatus).toBe(isOffline ? 'error' : 'success')
    expect([server.received.length, pending.size]).toEqual(isOffline ? [0, 1] : [1, 0])
    vi.unstubAllGlobals()
  },
)

it.each([
  ['of an idea that was deleted meanwhile', 'NOT_FOUND', 'gone'],
  ['from a user who is blocked from publishing', 'FORBIDDEN', 'forbidden'],
])('saves no photo %s', async (_reason, errorCode, outcome) => {
  const { open, pending, server } = createDevice()
  const photo = open()
  await photo.opened()
  await photo.photoTakeRequested()
  server.errorCode = errorCode
  expect(await photo.photoSubmitted()).toBe(outcome)
  expect(pending.size).toBe(0)
})

it.each([
  [1, -1],
  [3, -3],
  [4, undefined],
])('sends the photo as the user has rotated it with %i taps', async (taps, quarterTurns) => {
  const { open, server } = createDevice()
  const photo = open()
  await photo.opened()
  await photo.photoTakeRequested()
  for (let tap = 0; tap < taps; tap++) photo.photoRotated()
  await photo.photoSubmitted()
  expect(JSON.parse(await server.received[0]!.text()).quarterTurns).toBe(quarterTurns)
})

it('deletes the saved photo after posting, even if the user has signed in meanwhile', async () => {
  const { user, open, pending, server } = createDevice()
  const photo = open()
  await photo.opened()
  await photo.photoTakeRequested()
  server.isOffline = true
  await photo.photoSubmitted()
  // When the network is back, a pending sign-in is completed first. The photo then belongs to bob instead of
  // ann.
  server.isOffline = false
  pending.set('bob fox', pending.get('ann fox')!)
  pending.delete('ann fox')
  user.id = 'bob'
  expect(await photo.photoSubmitted()).toBe('saved')
  expect(pending.size).toBe(0)
})

it('plays the ambience sound until the photo is posted, and not after the page was closed', async () => {
  const { open, sounds } = createDevice()
  const photo = open()
  await photo.opened()
  await photo.photoTakeRequested()
  expect(sounds.startAmbienceLoop).toHaveBeenCalledTimes(1)
  expect(sounds.stopAmbienceLoop).not.toHaveBeenCalled()
  await photo.photoSubmitted()
  expect(sounds.stopAmbienceLoop).toHaveBeenCalledTimes(1)

  const closed = open()
  const opening = closed.opened()
  closed.close()
  await opening
  expect(sounds.startAmbienceLoop).toHaveBeenCalledTimes(1)
})
