import type { PageArguments, PageName } from '../../core/navigation/route'
import { openStorage } from '../../core/storage/preferences'
import { sha256 } from '../../platform/sha256'

const cacheName = 'photos-to-post'
const pageHeader = 'X-Page'
/** Key under which `postedPhotos` saves its photo. */
const postedKey = 'posted'

/** Photos that the browser can't save, for example because the device's storage is full, by their key. */
const unsavedPhotos = new Map<string, Blob>()

/** The page for posting a photo, with its arguments. */
export interface PageReference {
  readonly name: PageName
  readonly args: PageArguments[PageName]
}

/**
 * Photos that are not posted yet. They are saved on the device, so that after a reload the user doesn't have
 * to build the model again. Photos that the device can't save are lost with the next reload.
 *
 * The keys are "USER idea ID" or "USER puzzle ID". Of a discarded photo of an idea, only the hash is kept, as
 * the fourth word of a key.
 */
export const pendingPhotos = {
  async read(key: string): Promise<Blob | undefined> {
    if (unsavedPhotos.has(key)) return unsavedPhotos.get(key)
    try {
      const response = await (await caches.open(cacheName)).match(urlOf(key))
      return await response?.blob()
    } catch {
      return undefined
    }
  },

  async save(key: string, photo: Blob, page?: PageReference): Promise<void> {
    // HTTP headers can't contain all characters, such as Cyrillic letters.
    const headers = page && { [pageHeader]: encodeURIComponent(JSON.stringify(page)) }
    unsavedPhotos.delete(key)
    try {
      const photos = await caches.open(cacheName)
      // The user may choose a photo again after discarding it.
      await photos.delete(urlOf(await discardedKeyOf(key, photo)))
      await photos.put(urlOf(key), new Response(photo, { headers }))
    } catch (error) {
      console.warn('The photo could not be saved on this device:', error)
      unsavedPhotos.set(key, photo)
    }
  },

  async delete(key: string): Promise<void> {
    unsavedPhotos.delete(key)
    try {
      await (await caches.open(cacheName)).delete(urlOf(key))
    } catch {
      // If the browser blocks the cache, nothing was saved in it.
    }
  },

  /**
   * Deletes a photo, but keeps the hash for `findDiscarded` if the photo shows an idea. Photos of puzzles
   * never become public.
   */
  async discard(key: string): Promise<void> {
    const photo = await pendingPhotos.read(key)
    if (photo && key.includes(' idea '))
      await pendingPhotos.save(await discardedKeyOf(key, photo), new Blob())
    await pendingPhotos.delete(key)
  },

  /** Returns the photos that the user has discarded. `key`: key under which the hash is saved. */
  async findDiscarded(user: string): Promise<{ key: string; ideaId: string; hash: string }[]> {
    const entries = (await (await openCache())?.keys()) ?? []
    return entries.flatMap(({ url }) => {
      const key = keyOf(url)
      const [owner, , ideaId, hash] = key.split(' ')
      return owner === user && ideaId && hash ? [{ key, ideaId, hash }] : []
    })
  },

  /** Returns the user's latest pending photo, with the page for posting it. */
  async findByUser(user: string): Promise<{ key: string; photo: Blob; page: PageReference } | undefined> {
    const photos = await openCache()
    if (!photos) return undefined
    for (const { url } of (await photos.keys()).toReversed()) {
      const key = keyOf(url)
      const response = key.startsWith(`${user} `) && (await photos.match(url))
      const pageJson = response && response.headers.get(pageHeader)
      if (!pageJson) continue
      const page = JSON.parse(decodeURIComponent(pageJson)) as PageReference
      return { key, photo: await response.blob(), page }
    }
    return undefined
  },

  /** Called when an anonymous user's data is merged into an account. */
  async moveToUser(from: string, to: string): Promise<void> {
    const photos = await openCache()
    if (!photos) return
    for (const { url } of await photos.keys()) {
      const key = keyOf(url)
      const photo = key.startsWith(`${from} `) && (await photos.match(url))
      if (!photo) continue
      await photos.put(urlOf(to + key.slice(from.length)), photo)
      await photos.delete(url)
    }
  },

  /** Called when the user deletes their account. */
  async deleteByUser(user: string): Promise<void> {
    const photos = await openCache()
    if (!photos) return
    for (const { url } of await photos.keys()) {
      const key = keyOf(url)
      // If the app was closed right after posting, the posted photo is still saved under `postedKey`.
      if (key === postedKey || key.startsWith(`${user} `)) await photos.delete(url)
    }
  },
}

/**
 * The photo that the user has just posted, saved because the browser may discard the page while the user
 * shares the photo in another app. Only the same tab restores it; a newly opened app starts with the camera.
 */
export const postedPhotos = {
  async read(key: string): Promise<Blob | undefined> {
    return openStorage('sessionStorage').getItem(postedKey) === key
      ? pendingPhotos.read(postedKey)
      : undefined
  },

  async save(key: string, photo: Blob): Promise<void> {
    openStorage('sessionStorage').setItem(postedKey, key)
    await pendingPhotos.save(postedKey, photo)
  },

  async delete(key: string): Promise<void> {
    const tab = openStorage('sessionStorage')
    if (tab.getItem(postedKey) !== key) return
    tab.removeItem(postedKey)
    await pendingPhotos.delete(postedKey)
  },
}

/** Returns undefined if the browser blocks the cache. Some browsers do so when cookies are blocked. */
async function openCache(): Promise<Cache | undefined> {
  try {
    return await caches.open(cacheName)
  } catch {
    return undefined
  }
}

/** Returns the hash by which the server knows a posted photo. */
export async function hashPhoto(photo: Blob): Promise<string> {
  return sha256(await photo.arrayBuffer())
}

/** Returns the key under which the hash of a discarded photo is saved. */
async function discardedKeyOf(key: string, photo: Blob): Promise<string> {
  return `${key} ${await hashPhoto(photo)}`
}

const urlOf = (key: string) => `/${cacheName}/${encodeURIComponent(key)}`
const keyOf = (url: string) => decodeURIComponent(url.split('/').at(-1)!)
