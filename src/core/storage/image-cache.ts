/** Where the service worker keeps pictures that users have taken. */
export const photoCacheNames = { scans: 'scansCacheKey', others: 'defaultCacheKey' }
/** The names of all caches begin with it that hold photos of something unfinished: of a scan, or of an idea. */
export const draftCachePrefix = 'draft'

/** The service worker keeps every picture that was loaded once, so loading one again costs no network. */
export async function loadCachedFile(url: string, priority?: RequestPriority): Promise<Blob> {
  // Without an address the browser would give the page itself.
  const response = url ? await fetch(url, { priority }) : undefined
  if (!response?.ok) throw new Error(`The picture at ${url} could not be loaded`)
  return response.blob()
}

export async function loadCachedImage(url: string): Promise<ImageBitmap> {
  return createImageBitmap(await loadCachedFile(url))
}

/** Loads pictures that will be wanted soon. Nobody waits for them. */
export function preloadImages(urls: readonly string[]): void {
  for (const url of urls) {
    if (!url) continue
    const image = new Image()
    image.fetchPriority = 'low'
    image.src = url
  }
}

/** A browser that keeps nothing has none, or refuses to tell. */
const getCacheNames = async () => ('caches' in globalThis ? caches.keys().catch(() => []) : [])

/** Whoever uses this phone next finds no photos of the user before. */
export async function deleteCachedPhotos(): Promise<void> {
  const names: readonly string[] = Object.values(photoCacheNames)
  for (const name of await getCacheNames())
    if (names.includes(name) || name.startsWith(draftCachePrefix)) await caches.delete(name)
}

/** Forgets a picture in all its sizes. */
export async function deleteCachedImage(url: string): Promise<void> {
  for (const name of await getCacheNames())
    await (await caches.open(name)).delete(url, { ignoreSearch: true })
}
