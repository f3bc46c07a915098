import type { ScannerState } from './scanner-state'

/** A scan that is not kept yet. Once it is finished, the server has it too, as the user's draft. */
export interface ScanDraft {
  readonly userId: string
  readonly scan: ScannerState
  readonly photo: Blob
}

/** Outlives the page: a phone may drop one that nobody looks at. */
export interface DraftStore {
  keep(draft: ScanDraft): Promise<void>
  /** Gives what was kept last, and forgets it. */
  take(): Promise<ScanDraft | undefined>
  forget(): Promise<void>
}

const name = 'scanDraft'
const [photoAddress, scanAddress] = ['/scan-draft/photo', '/scan-draft/scan']
/** In milliseconds; whoever comes back after that wants to scan something new. */
const longest = 15 * 60 * 1000

/** Where the browser keeps nothing, a reload costs the scan. */
export const browserDrafts: DraftStore = {
  async keep({ photo, ...rest }) {
    if (!('caches' in globalThis)) return
    const cache = await caches.open(name)
    await cache.put(photoAddress, new Response(photo))
    await cache.put(scanAddress, Response.json({ ...rest, time: Date.now() }))
  },
  async take() {
    if (!('caches' in globalThis) || !(await caches.has(name))) return undefined
    const cache = await caches.open(name)
    const [photo, kept] = await Promise.all([cache.match(photoAddress), cache.match(scanAddress)])
    await caches.delete(name)
    if (!photo || !kept) return undefined
    const { time, ...rest } = (await kept.json()) as Omit<ScanDraft, 'photo'> & { time: number }
    if (Date.now() - time > longest) return undefined
    const { pile } = rest.scan
    // Storing makes a text of it.
    const scanDate = pile?.scanDate ? new Date(pile.scanDate) : null
    const scan = { ...rest.scan, pile: pile && { ...pile, scanDate } }
    return { ...rest, scan, photo: await photo.blob() }
  },
  async forget() {
    if ('caches' in globalThis) await caches.delete(name)
  },
}
