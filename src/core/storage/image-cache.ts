/** Caches in which the service worker stores users' photos. */
export const photoCacheNames = { scans: 'scansCacheKey', others: 'defaultCacheKey' }
/** Caches whose names start with this prefix contain photos of unfinished scans. */
export const draftCachePrefix = 'draft'

/** Loads a picture. The service worker caches all pictures, so this works offline if it was loaded before. */
export async function loadImageFile(url: string, priority?: RequestPriority): Promise<Blob> {
  // For an empty URL, `fetch` would return the page itself.
  const response = url ? await fetch(url, { priority }) : undefined
  if (!response?.ok) throw new Error(`The picture at ${url} could not be loaded`)
  return response.blob()
}

export async function loadCachedImage(url: string): Promise<ImageBitmap> {
  return createImageBitmap(await loadImageFile(url))
}

/** Loads pictures in the background before they are needed. */
export function preloadImages(urls: readonly string[]): void {
  for (const url of urls) {
    if (!url) continue
    const image = new Image()
    image.fetchPriority = 'low'
    image.src = url
  }
}

/** Returns an empty list if the browser has no cache storage or denies access to it. */
const getCacheNames = async () => ('caches' in globalThis ? caches.keys().catch(() => []) : [])

/**
 * Deletes the cached photos of users and of unfinished scans, so that the next user of this phone doesn't see
 * them.
 */
export async function deleteCachedPhotos(): Promise<void> {
  const names: readonly string[] = Object.values(photoCacheNames)
  for (const name of await getCacheNames())
    if (names.includes(name) || name.startsWith(draftCachePrefix)) await caches.delete(name)
}

/** Deletes a picture in all sizes. */
export async function deleteCachedImage(url: string): Promise<void> {
  for (const name of await getCacheNames())
    await (await caches.open(name)).delete(url, { ignoreSearch: true })
}
