import { countUp } from '../../core/analytics/user-counters'
import { type Api, ApiError } from '../../core/api/api'
import type { AppEventBus } from '../../core/events'
import type { LoadStatus } from '../../core/models/load-status'
import type { Box, PilePart } from '../../core/models/pile-part'
import type { ScanMode } from '../../core/models/scan-mode'
import type { RemoteConfigService } from '../../core/settings/remote-config'
import { StateHolder } from '../../core/state-holder'
import { flagPreference, numberPreference, type Preferences } from '../../core/storage/preferences'
import { prefersReducedMotion } from '../../design-system/tokens/motion-token'
import type { AccelerometerReading } from '../../platform/motion-sensor'
import { countIdeas, countPuzzles, saveScanDraft, useScanDraft } from './api'
import type { ScanAnalytics } from './scan-analytics'
import type { ScanPhoto } from './scan-camera-bloc'
import {
  checkScanQuality,
  defaultLimits,
  noQuality,
  readScanQualityLimits,
  type ScanQuality,
} from './scan-quality'

declare module '../../core/events' {
  interface AppEvents {
    /** The user has other bricks than before. */
    PartsChanged: object
  }
}

/** Quick play, or a scan that is kept in a pocket. */
export type ScannerMode = Exclude<ScanMode, 'collection'>

/**
 * - `initial`: ready for a photo
 * - `preparing`: a photo is on its way to the server
 * - `processing`: the server has answered; parts are revealed, ideas are counted
 * - `finish`: all of it is done
 * - `error`: the photo led to nothing
 */
export type ScanStatus = 'initial' | 'preparing' | 'processing' | 'finish' | 'error'

export interface ScannerState {
  readonly mode: ScannerMode
  readonly status: ScanStatus
  /** Of keeping the scan, once the user goes on from it. */
  readonly finishStatus: LoadStatus
  /** Of counting ideas and puzzles; quick play only. */
  readonly resultsStatus: LoadStatus
  readonly isDemo: boolean
  /** All that were found, in reading order. */
  readonly recognitionItems: readonly PilePart[]
  /** The boxes of all of them, in fractions of the photo. */
  readonly partBoxes: readonly Box[]
  /** What is highlighted: the latest ten while parts are revealed, then all. */
  readonly shownBoxes: readonly Box[]
  /** How many have been revealed so far. */
  readonly partsCount: number
  readonly ideasCount: number
  readonly puzzlesCount: number
  readonly isRevealStarted: boolean
  readonly isRevealFinished: boolean
  readonly quality: ScanQuality
  readonly scanId: string
  readonly pocketNumber: number
  readonly pocketName: string
  /** The user must choose the pocket before the first shot. */
  readonly needsPocketNumber: boolean
  /** The user has yet to be told what is wrong with the shot. */
  readonly needsWarning: boolean
}

export interface ScannerServices {
  readonly api: Api
  readonly events: AppEventBus
  readonly preferences: Preferences
  readonly remoteConfig: Pick<RemoteConfigService, 'scanConfigVariationOverride'>
  /** What hangs on the user's parts. */
  readonly userParts: { load(kind?: ScanMode): Promise<void> }
  readonly scans: { load(): Promise<void>; readonly state: { readonly nextScanNumber: number } }
}

const nothingScanned = {
  finishStatus: 'initial',
  resultsStatus: 'initial',
  isDemo: false,
  recognitionItems: [],
  partBoxes: [],
  shownBoxes: [],
  partsCount: 0,
  ideasCount: 0,
  puzzlesCount: 0,
  isRevealStarted: false,
  isRevealFinished: false,
  quality: noQuality,
  scanId: '',
  needsWarning: false,
} satisfies Partial<ScannerState>

/** What a chosen picture counts as: nobody knows how the phone was held. */
const level: AccelerometerReading = { x: 0, y: 0, z: 1 }
/** How many parts stand out while they are revealed. */
const windowSize = 10
/** In milliseconds. What comes faster is shown together: nobody sees the difference, and slow phones need the time. */
const shortestPause = 30

const firstPuzzleScanDate = numberPreference('firstPuzzleScanDateKey')
const didSolveFirstPuzzle = flagPreference('didSolveFirstPuzzleKey')

/** From a photo to a scan that is kept. */
export class ScannerBloc extends StateHolder<ScannerState> {
  readonly #services: ScannerServices
  /** The server may know better ones; no scan waits for them. */
  #limits = defaultLimits
  /** Each photo, and each return to none, ends what still runs for the one before. */
  readonly #newestPhoto = this.newest()
  #isCurrent = () => false
  #upload = new AbortController()
  #photo: ScanPhoto | undefined
  #failedOffline = false

  constructor(
    services: ScannerServices,
    readonly report: ScanAnalytics,
    mode: ScannerMode,
  ) {
    super({
      ...nothingScanned,
      mode,
      status: 'initial',
      pocketNumber: 0,
      pocketName: '',
      needsPocketNumber: mode === 'multiscan',
    })
    this.#services = services
    void readScanQualityLimits(services.api).then((limits) => (this.#limits = limits))
    this.onClose(() => this.#upload.abort())
    this.onClose(
      services.events.on('ConnectionRestored', () => this.#failedOffline && void this.scanRetried()),
    )
    report.scannerShown(this.state)
  }

  async scanPhotoSubmitted(photo: ScanPhoto): Promise<void> {
    const { blob, isDemo, isFromFile, tilt } = photo
    const { api, remoteConfig } = this.#services
    const isCurrent = this.#startAnew()
    const start = performance.now()
    const secondsSince = () => Math.trunc((performance.now() - start) / 1000)
    this.#photo = photo
    this.emit({ ...nothingScanned, isDemo, status: 'preparing' })
    this.report.scanStarted(blob.size, this.state)
    try {
      const upload = { photo: blob, isDemo, config: remoteConfig.scanConfigVariationOverride }
      const { scanId, items } = await saveScanDraft(api, upload, this.#upload.signal)
      const duration = secondsSince()
      if (!isCurrent()) return
      const partBoxes = items.map(({ boundingBox }) => boundingBox)
      const shot = { mode: this.state.mode, boxes: partBoxes, tilt: isFromFile ? level : tilt, duration }
      const quality = checkScanQuality(shot, this.#limits)
      this.emit({ status: 'processing', scanId, recognitionItems: items, partBoxes, quality })
    } catch (error) {
      if (!isCurrent()) return
      this.report.detectionFailed(error, blob.size, secondsSince(), this.state)
      this.#failed(error, { status: 'error' })
      return
    }
    if (this.state.mode === 'single') await this.#countResults()
  }

  /** Once the frame has finished its way over the photo. */
  async revealStarted(): Promise<void> {
    const { status, isRevealStarted, recognitionItems } = this.state
    if (status !== 'processing' || isRevealStarted) return
    this.emit({ isRevealStarted: true })
    if (recognitionItems.length === 0) return this.#finished()

    const isCurrent = this.#isCurrent
    const pause = prefersReducedMotion() ? 0 : revealPause(recognitionItems.length)
    const start = performance.now()
    for (const [index, { boundingBox }] of recognitionItems.entries()) {
      const shownBoxes = [...this.state.shownBoxes]
      shownBoxes[index < windowSize ? index : (index + 1) % windowSize] = boundingBox
      this.emit({ partsCount: index + 1, shownBoxes })
      // By the clock: a slow phone, or one that was put away, catches up.
      const isAhead = start + (index + 1) * pause > performance.now()
      if (isAhead) await new Promise((resolve) => setTimeout(resolve, shortestPause))
      if (!isCurrent()) return
    }
    this.emit({ shownBoxes: this.state.partBoxes, isRevealFinished: true })
    if (this.state.mode !== 'single' || this.state.resultsStatus === 'success') this.#finished()
  }

  /**
   * Keeps the scan, and tells all that hangs on the user's parts. Gives whether the user goes on from it: once, and not
   * when another photo has come meanwhile.
   */
  async scanFinishRequested(): Promise<boolean> {
    const { api, events, preferences, userParts, scans } = this.#services
    const kept = this.state
    const isCurrent = this.#isCurrent
    if (kept.status !== 'finish' || kept.finishStatus === 'loading' || kept.finishStatus === 'success')
      return false
    this.emit({ finishStatus: 'loading' })
    try {
      await useScanDraft(api, kept)
    } catch (error) {
      this.report.keepingFailed(error, kept)
      if (isCurrent()) this.emit({ finishStatus: 'error' })
      return false
    }
    this.report.scanKept(kept)
    void userParts.load('single')
    void scans.load()
    events.send('PartsChanged', {})
    if (kept.mode === 'single') {
      countUp(preferences, 'scanner_sent_captures_count')
      countUp(preferences, 'scanner_sent_parts_count', kept.partsCount)
    }
    if (!isCurrent()) return false
    this.emit({ finishStatus: 'success' })
    return true
  }

  /** Sends the same photo again, or asks again for what can be built from it: whatever failed. */
  async scanRetried(): Promise<void> {
    this.#failedOffline = false
    if (this.state.status === 'error' && this.#photo) await this.scanPhotoSubmitted(this.#photo)
    else if (this.state.resultsStatus === 'error') await this.#countResults()
  }

  /** Forgets the photo; the next one may come. */
  scanSessionReset(): void {
    this.#startAnew()
    this.#photo = undefined
    this.emit({ ...nothingScanned, status: 'initial' })
  }

  /** What the pocket is called unless the user says otherwise. */
  get nextPocketNumber(): number {
    return this.#services.scans.state.nextScanNumber
  }

  pocketNumberChosen(pocketNumber: number, pocketName: string): void {
    this.emit({ needsPocketNumber: false, pocketNumber, pocketName })
  }

  warningShown(): void {
    this.report.warningShown(this.state)
    this.emit({ needsWarning: false })
  }

  #startAnew(): () => boolean {
    this.#upload.abort()
    this.#upload = new AbortController()
    this.#failedOffline = false
    this.#isCurrent = this.#newestPhoto()
    return this.#isCurrent
  }

  async #countResults(): Promise<void> {
    const { api, preferences } = this.#services
    const isCurrent = this.#isCurrent
    this.emit({ resultsStatus: 'loading' })
    try {
      const [ideasCount, puzzlesCount] = await Promise.all([
        countIdeas(api),
        this.state.isDemo ? 0 : countPuzzles(api),
      ])
      if (!isCurrent()) return
      if (puzzlesCount > 0 && !preferences.get(didSolveFirstPuzzle) && !preferences.has(firstPuzzleScanDate))
        preferences.set(firstPuzzleScanDate, Date.now())
      countUp(preferences, 'scanner_captures_count')
      this.emit({ ideasCount, puzzlesCount, resultsStatus: 'success' })
      if (this.state.isRevealFinished) this.#finished()
    } catch (error) {
      if (!isCurrent()) return
      this.report.resultsFailed(error, this.state)
      this.#failed(error, { resultsStatus: 'error' })
    }
  }

  #finished(): void {
    this.emit({ status: 'finish', needsWarning: !this.state.quality.isGood })
    this.report.scanFinished(this.state)
  }

  #failed(error: unknown, change: Partial<ScannerState>): void {
    this.#failedOffline = error instanceof ApiError && ['offline', 'timeout'].includes(error.kind)
    this.emit(change)
  }
}

/** In milliseconds: large piles take no longer than middling ones. */
function revealPause(partsCount: number): number {
  if (partsCount <= 250) return 30
  return partsCount <= 500 ? 15 : 7
}

/** A photo is being worked on, or has been. */
export function isScanStatusReady(status: ScanStatus): boolean {
  return status === 'preparing' || status === 'processing' || status === 'finish'
}

/** Something was found that the user can go on with. */
export function hasResults({ mode, partsCount, ideasCount }: ScannerState): boolean {
  return mode === 'multiscan' ? partsCount > 0 : ideasCount > 0
}

/** All parts are out, and ideas are still being counted. */
export function isFinishingReveal({ isRevealFinished, resultsStatus }: ScannerState): boolean {
  return isRevealFinished && resultsStatus === 'loading'
}

/** The scan can't go on by itself. What was revealed stays; the user may try again or take another photo. */
export function hasFailed({ status, isRevealFinished, resultsStatus }: ScannerState): boolean {
  return status === 'error' || (status === 'processing' && isRevealFinished && resultsStatus === 'error')
}
