import { draftCachePrefix } from '../../../core/storage/image-cache'
import type { ScannerState } from './scanner-state'

/** A scan that is not kept yet. The server has only the last one, whatever it was for. */
export interface ScanDraft {
  readonly scan: ScannerState
  readonly photo: Blob
}

/** What a scanner is opened for. Each of these has a draft of its own: one may wait while another is made. */
type ScanKind = Pick<ScannerState, 'mode' | 'isDemo'>

/** Outlives the page: a phone may drop one that nobody looks at. */
export interface DraftStore {
  save(draft: ScanDraft): Promise<void>
  /** Gives what was kept last. It stays until it is forgotten, or another takes its place. */
  read(kind: ScanKind): Promise<ScanDraft | undefined>
  delete(kind: ScanKind): Promise<void>
}

const [photoKey, scanKey] = ['/scan-draft/photo', '/scan-draft/scan']
const cacheNameOf = ({ mode, isDemo }: ScanKind) => `${draftCachePrefix} ${isDemo ? 'demo' : mode}`
const minuteMs = 60 * 1000
/** In milliseconds; whoever comes back after that wants to scan something new. A photo may wait for a network. */
const maxAgeMs = { finished: 15 * minuteMs, unsent: 24 * 60 * minuteMs }

/** Where the browser keeps nothing, a reload costs the scan. */
export const browserDrafts: DraftStore = {
  async save({ photo, scan }) {
    if (!('caches' in globalThis)) return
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
    if (Date.now() - time > maxAgeMs[scan.status === 'finish' ? 'finished' : 'unsent']) {
      await this.delete(kind)
      return undefined
    }
    const { pile } = scan
    // Storing makes a text of it.
    const scanDate = pile?.scanDate ? new Date(pile.scanDate) : null
    return { scan: { ...scan, pile: pile && { ...pile, scanDate } }, photo: await photo.blob() }
  },
  async delete(kind) {
    if ('caches' in globalThis) await caches.delete(cacheNameOf(kind))
  },
}
