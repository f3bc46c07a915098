import { expect, it, vi } from 'vitest'
import { ApiError } from '../../core/api/api'
import { CraftPhotoBloc } from './photo-bloc'

const photosIn = (kept: Map<string, Blob>) => ({
  read: async (key: string) => kept.get(key),
  save: async (key: string, photo: Blob) => void kept.set(key, photo),
  delete: async (key: string) => void kept.delete(key),
})

/** A phone that keeps photos, and a server that can go away. */
function openPhone() {
  const [kept, posted] = [new Map<string, Blob>(), new Map<string, Blob>()]
  const server = { isAway: false, refusal: undefined as string | undefined, got: [] as Blob[] }
  const phone = {
    openCamera: async () => ({
      close() {},
      firstPicture: Promise.resolve(),
      onLost() {},
      takePhoto: async () => ({}),
    }),
    preparePhoto: vi.fn(
      async (_source: unknown, options: object, preview?: { show: (still: object) => void }) => {
        preview?.show({ close() {} })
        return new Blob([JSON.stringify(options)])
      },
    ),
    pendingPhotos: photosIn(kept),
    postedPhotos: photosIn(posted),
  }
  const sounds = {
    playSoundEffect: vi.fn(),
    playHapticFeedback() {},
    preload() {},
    startAmbienceLoop: vi.fn(),
    stopAmbienceLoop: vi.fn(),
  }
  const save = async (photo: Blob) => {
    if (server.isAway) throw new ApiError('Away', 'offline')
    if (server.refusal) throw new ApiError('No', 'refused', server.refusal)
    return server.got.push(photo)
  }
  const remove = async () => {
    if (server.isAway) throw new ApiError('Away', 'offline')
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
        findSaved: async () => server.got.length,
        remove,
      },
      phone as never,
    )
  return { user, open, kept, posted, server, phone, sounds }
}

it('keeps a photo that could not be posted, over a restart too, and posts it once', async () => {
  const { open, kept, posted, server, sounds } = openPhone()
  const photo = open()
  await photo.opened()
  await photo.photoTakeRequested()
  server.isAway = true
  expect(await photo.photoSubmitted()).toBe('error')
  expect(photo.state).toMatchObject({ postStatus: 'error', posted: null, status: 'captureSuccess' })
  expect(sounds.playSoundEffect).not.toHaveBeenCalledWith('posted', expect.anything())
  photo.close()

  server.isAway = false
  const waiting = kept.get('ann fox')
  const again = open()
  await again.opened()
  expect(again.state).toMatchObject({ postStatus: 'error', status: 'captureSuccess' })
  await Promise.all([again.photoSubmitted(), again.photoSubmitted()])
  expect(again.state).toMatchObject({ postStatus: 'success', posted: { saved: 1 } })
  expect([server.got.length, kept.size, posted.size]).toEqual([1, 0, 1])
  // The server may have it already, and knows it by its bytes.
  expect(server.got[0]).toBe(waiting)

  // Another app needed the memory while the photo was shared there.
  vi.stubGlobal('createImageBitmap', async () => ({ close() {} }))
  const shared = open()
  await shared.opened()
  expect(shared.state).toMatchObject({ postStatus: 'success', posted: { saved: 1 }, camera: null })
  shared.close()
  expect(posted.size).toBe(0)
  vi.unstubAllGlobals()

  server.isAway = true
  await expect(again.postedPhotoDeleted()).rejects.toThrow(ApiError)
  expect(again.state.posted).not.toBe(null)
  server.isAway = false
  await again.postedPhotoDeleted()
  expect(again.state).toMatchObject({ status: 'ready', posted: null, postStatus: 'initial' })
})

it.each([
  ['of what was deleted meanwhile', 'NOT_FOUND', 'gone'],
  ['for a user who may not show any', 'FORBIDDEN', 'barred'],
])('keeps no photo %s', async (_reason, refusal, outcome) => {
  const { open, kept, server } = openPhone()
  const photo = open()
  await photo.opened()
  await photo.photoTakeRequested()
  server.refusal = refusal
  expect(await photo.photoSubmitted()).toBe(outcome)
  expect(kept.size).toBe(0)
})

it.each([
  [1, -1],
  [3, -3],
  [4, undefined],
])('turned %i times to the left it is sent so', async (taps, quarterTurns) => {
  const { open, server } = openPhone()
  const photo = open()
  await photo.opened()
  await photo.photoTakeRequested()
  for (let tap = 0; tap < taps; tap++) photo.photoRotated()
  await photo.photoSubmitted()
  expect(JSON.parse(await server.got[0]!.text()).quarterTurns).toBe(quarterTurns)
})

it('forgets a posted photo also when its user has become another meanwhile', async () => {
  const { user, open, kept, server } = openPhone()
  const photo = open()
  await photo.opened()
  await photo.photoTakeRequested()
  server.isAway = true
  await photo.photoSubmitted()
  // The network is back, and with it a sign-in that had waited.
  server.isAway = false
  kept.set('bob fox', kept.get('ann fox')!)
  kept.delete('ann fox')
  user.id = 'bob'
  expect(await photo.photoSubmitted()).toBe('saved')
  expect(kept.size).toBe(0)
})

it('hums from aiming until the photo is posted, and never after the page was left', async () => {
  const { open, sounds } = openPhone()
  const photo = open()
  await photo.opened()
  await photo.photoTakeRequested()
  expect(sounds.startAmbienceLoop).toHaveBeenCalledTimes(1)
  expect(sounds.stopAmbienceLoop).not.toHaveBeenCalled()
  await photo.photoSubmitted()
  expect(sounds.stopAmbienceLoop).toHaveBeenCalledTimes(1)

  const left = open()
  const opening = left.opened()
  left.close()
  await opening
  expect(sounds.startAmbienceLoop).toHaveBeenCalledTimes(1)
})
