import type { PageArguments, PageName } from '../../core/navigation/route'
import { openStorage } from '../../core/storage/preferences'

const cacheName = 'photos-to-post'
const pageHeader = 'X-Page'

/** Where a photo is posted. */
export interface PageReference {
  readonly name: PageName
  readonly args: PageArguments[PageName]
}

/**
 * Photos that the server doesn't have yet. They outlive a reload, so that nobody has to build their model again. A
 * phone that can't keep them still posts them.
 */
export const pendingPhotos = {
  async read(key: string): Promise<Blob | undefined> {
    try {
      const response = await (await caches.open(cacheName)).match(urlOf(key))
      return await response?.blob()
    } catch {
      return undefined
    }
  },

  async save(key: string, photo: Blob, page?: PageReference): Promise<void> {
    // A header takes plain letters only.
    const headers = page && { [pageHeader]: encodeURIComponent(JSON.stringify(page)) }
    try {
      await (await caches.open(cacheName)).put(urlOf(key), new Response(photo, { headers }))
    } catch (error) {
      console.warn('The photo could not be saved on this device:', error)
    }
  },

  async delete(key: string): Promise<void> {
    try {
      await (await caches.open(cacheName)).delete(urlOf(key))
    } catch {
      // Then it was never kept.
    }
  },

  /** The user's last one, with the page that it waits for. */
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

  /** All that waits of one user is another's from now on. */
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

  /** With an account goes what it has not posted, too. */
  async deleteByUser(user: string): Promise<void> {
    const photos = await openCache()
    if (!photos) return
    for (const { url } of await photos.keys()) if (keyOf(url).startsWith(`${user} `)) await photos.delete(url)
  },
}

const postedKey = 'posted'

/**
 * The photo that the user has just posted and is sharing: a phone may drop the page meanwhile. Only the same tab finds
 * it again; an app that is opened anew begins with the camera.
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

/** undefined where nothing can be kept: browsers that block cookies have the place, but refuse it. */
async function openCache(): Promise<Cache | undefined> {
  try {
    return await caches.open(cacheName)
  } catch {
    return undefined
  }
}

const urlOf = (key: string) => `/${cacheName}/${encodeURIComponent(key)}`
const keyOf = (url: string) => decodeURIComponent(url.split('/').at(-1)!)
