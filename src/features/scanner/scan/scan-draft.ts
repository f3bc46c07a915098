import { draftCachePrefix } from '../../../core/storage/image-cache'
import type { ScannerState } from './scanner-state'

/**
 * A scan that the user has not saved yet. It includes the photo, so that the photo can be sent again after
 * another scan has replaced the draft on the server.
 */
export interface ScanDraft {
  readonly scan: ScannerState
  readonly photo: Blob
}

/**
 * Each kind of scan has its own draft: a photo may wait for the network while the user makes another kind of
 * scan.
 */
type ScanKind = Pick<ScannerState, 'mode' | 'isDemo'>

/** Stores drafts outside of the page, because phones may discard a page in the background. */
export interface DraftStore {
  save(draft: ScanDraft): Promise<void>
  /** Returns the latest draft, and leaves it in the store. */
  read(kind: ScanKind): Promise<ScanDraft | undefined>
  delete(kind: ScanKind): Promise<void>
}

const [photoKey, scanKey] = ['/scan-draft/photo', '/scan-draft/scan']
const cacheNameOf = ({ mode, isDemo }: ScanKind) => `${draftCachePrefix} ${isDemo ? 'demo' : mode}`
const minuteMs = 60 * 1000
/**
 * Age at which a draft is deleted, because users who return later want to scan something new. A photo that
 * waits for the network is kept, however long that takes.
 */
const maxAgeMs = { finished: 15 * minuteMs, interrupted: 24 * 60 * minuteMs }

/** Drafts in the browser's cache. Browsers without one lose the scan on a reload. */
export const browserDrafts: DraftStore = {
  async save({ photo, scan }) {
    const cache = await caches.open(cacheNameOf(scan))
    await cache.put(photoKey, new Response(photo))
    await cache.put(scanKey, new Response(JSON.stringify({ scan, time: Date.now() })))
  },
  async read(kind) {
    if (!('caches' in globalThis) || !(await caches.has(cacheNameOf(kind)))) return undefined
    const cache = await caches.open(cacheNameOf(kind))
    const [photo, scanResponse] = await Promise.all([cache.match(photoKey), cache.match(scanKey)])
    if (!photo || !scanResponse) return undefined
    const { scan, time } = (await scanResponse.json()) as Pick<ScanDraft, 'scan'> & { time: number }
    const maxAge = maxAgeMs[scan.status === 'finish' ? 'finished' : 'interrupted']
    if (!scan.isPhotoKept && Date.now() - time > maxAge) {
      await this.delete(kind)
      return undefined
    }
    const { pile } = scan
    // JSON has turned the date into a string.
    const scanDate = pile?.scanDate ? new Date(pile.scanDate) : null
    return { scan: { ...scan, pile: pile && { ...pile, scanDate } }, photo: await photo.blob() }
  },
  async delete(kind) {
    if ('caches' in globalThis) await caches.delete(cacheNameOf(kind))
  },
}
