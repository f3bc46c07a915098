import { incrementCounter } from '../../../core/analytics/user-counters'
import {
  loadStatusOf,
  isServerReached,
  isServerBusy,
  type RequestOptions,
  throwUnlessApiError,
} from '../../../core/api/api'
import type { LoadStatus } from '../../../core/models/load-status'
import type { Box } from '../../../core/models/brick'
import { maxScanNumber } from '../../../core/models/scan-summary'
import type { PickServices } from '../../../core/services'
import { didSolveFirstPuzzlePreference } from '../../../core/settings/first-puzzle'
import { StateHolder } from '../../../core/state-holder'
import { preloadImages } from '../../../core/storage/image-cache'
import { numberPreference } from '../../../core/storage/preferences'
import { wait } from '../../../core/wait'
import { prefersReducedMotion } from '../../../design-system/tokens/motion-token'
import type { AccelerometerReading } from '../../../platform/motion-sensor'
import { reloadOnceReconnected } from '../../parts-source'
import type { ScanPhoto } from '../camera/scan-camera-bloc'
import { countIdeas, countPuzzles, saveScanDraft, sortInReadingOrder, commitScanDraft } from './api'
import type { ScanAnalytics } from './scan-analytics'
import { browserDrafts, type DraftStore, type ScanDraft } from './scan-draft'
import { checkScanQuality, defaultLimits, readScanQualityLimits } from './scan-quality'
import { hasResults, initialScan, type ScannerMode, type ScannerState } from './scanner-state'

type ScannerServices = PickServices<
  'api' | 'auth' | 'events' | 'preferences' | 'remoteConfig' | 'scans' | 'userParts'
>

/** Assumed for photos from a file, because it is unknown how the phone was held. */
const flatReading: AccelerometerReading = { x: 0, y: 0, z: 1 }
/** How many bricks are highlighted at once during the reveal. */
const maxHighlightedBricks = 10
/**
 * Interval at which bricks are revealed, several at once if necessary. Shorter intervals look the same, but
 * slow phones can't keep up.
 */
const revealTickMs = 30
/** How long to wait for the user's pockets, which determine the next pocket number. */
const pocketsTimeoutMs = 1000

/** Ids of the scans that are being saved, also by scanners that the user has already closed. */
const savingScanIds = new Set<string>()
/**
 * Scans for pockets that couldn't be saved after their scanner was closed. Drafts aren't enough to restore
 * them, because the next photo replaces the draft.
 */
let unsavedPockets: (ScanDraft & { readonly userId: string })[] = []

const firstPuzzleScanDatePreference = numberPreference('firstPuzzleScanDateKey')

/** State of a scan, from the photo until the user saves it. */
export class ScannerBloc extends StateHolder<ScannerState> {
  /**
   * Limits for a good scan. The defaults apply until the server's limits have loaded, so that scans don't
   * wait for them.
   */
  #limits = defaultLimits
  /** A new photo, or a reset, cancels what is still running for the previous photo. */
  readonly #latestPhoto = this.createLatestGuard()
  /**
   * Whether the scan is still the latest one. Each new photo replaces this function, so copy it into a local
   * variable before an `await`.
   */
  #isCurrent = () => false
  #upload = new AbortController()
  #photo: ScanPhoto | undefined

  constructor(
    private readonly services: ScannerServices,
    readonly analytics: ScanAnalytics,
    mode: ScannerMode,
    private readonly drafts: DraftStore = browserDrafts,
  ) {
    super({
      ...initialScan,
      mode,
      status: 'initial',
      isPhotoKept: false,
      pocketNumber: 0,
      pocketName: '',
      needsPocketNumber: false,
    })
    void readScanQualityLimits(services.api).then((limits) => (this.#limits = limits))
    this.onClose(
      () => this.#upload.abort(),
      () => {
        const { status, finishStatus, isPhotoKept } = this.state
        // While the scan is being saved, its draft is still needed. `scanFinishRequested` deletes it later.
        if (status !== 'initial' && finishStatus !== 'loading' && !isPhotoKept) this.#deleteDraft()
      },
      services.events.on('ConnectionRestored', () => {
        // A photo that the server has rejected would be rejected again, so it isn't retried.
        if (this.state.status !== 'error' || this.state.isPhotoKept) void this.scanRetried()
      }),
    )
    analytics.scannerShown(this.state)
  }

  /**
   * When the scanner opens, restores the draft of an interrupted scan, and returns its photo. Without a
   * draft, a scan for a pocket starts with choosing the pocket.
   */
  async draftRequested(isDemo: boolean): Promise<Blob | undefined> {
    const photo = await this.#restoreDraft(isDemo)
    if (photo || this.state.mode === 'single') return photo
    const { scans } = this.services
    // The next pocket number is unknown until the pockets have loaded.
    if (scans.state.status === 'initial') await this.#waitUntilLoaded(scans)
    this.emit({ needsPocketNumber: true })
    return undefined
  }

  async #restoreDraft(isDemo: boolean): Promise<Blob | undefined> {
    const { mode } = this.state
    const storedDraft = await this.drafts.read({ mode, isDemo }).catch(() => undefined)
    const { userId } = this.services.auth.state
    const draft =
      storedDraft ?? unsavedPockets.find(({ scan, userId: owner }) => scan.mode === mode && owner === userId)
    if (!draft || this.isClosed || this.state.status !== 'initial') return undefined
    const { scan, photo: blob } = draft
    if (savingScanIds.has(scan.scanId)) return undefined
    unsavedPockets = unsavedPockets.filter((pocket) => pocket.scan.scanId !== scan.scanId)
    // Treated like a photo from a file, because the draft doesn't contain how the phone was held.
    const photo = { blob, isDemo, isFromFile: true, tilt: null }
    if (scan.status === 'finish') {
      this.#cancelPrevious()
      this.#photo = photo
      this.emit({ ...scan, finishStatus: 'initial', needsWarning: false })
      this.#saveDraft(blob)
    } else {
      this.emit({ isPhotoKept: scan.isPhotoKept })
      this.pocketNumberChosen(scan.pocketNumber, scan.pocketName)
      void this.scanPhotoSubmitted(photo)
    }
    return blob
  }

  async scanPhotoSubmitted(photo: ScanPhoto): Promise<void> {
    const { blob, isDemo, isFromFile, tilt } = photo
    const isCurrent = this.#cancelPrevious()
    const startTime = performance.now()
    const elapsedSeconds = () => Math.trunc((performance.now() - startTime) / 1000)
    this.#photo = photo
    const wasWaiting = this.state.isPhotoKept
    this.emit({ ...initialScan, isDemo, status: 'preparing' })
    this.#saveDraft(blob)
    this.analytics.scanStarted(blob.size, this.state)
    try {
      const recognisedScan = await this.#uploadPhoto(photo, {
        signal: this.#upload.signal,
        onUploadProgress: (sentPercent) => isCurrent() && this.emit({ sentPercent }),
      })
      const duration = elapsedSeconds()
      if (!isCurrent()) return
      const partBoxes = sortInReadingOrder(recognisedScan.recognitionItems).map(
        ({ boundingBox }) => boundingBox,
      )
      const shot = {
        mode: this.state.mode,
        boxes: partBoxes,
        tilt: isFromFile ? flatReading : tilt,
        duration,
      }
      const quality = checkScanQuality(shot, this.#limits)
      this.emit({ status: 'processing', isPhotoKept: false, ...recognisedScan, partBoxes, quality })
      // The stored photo no longer waits for the network, so it may expire.
      if (wasWaiting) this.#saveDraft(blob)
      // Loads the photo for the next page, on which the user reviews the new pocket.
      if (this.state.mode === 'multiscan') preloadImages([recognisedScan.imageUrl])
    } catch (error) {
      if (!isCurrent()) return
      this.analytics.detectionFailed(error, blob.size, elapsedSeconds(), this.state)
      this.emit({
        status: 'error',
        sentPercent: null,
        isPhotoKept: !isServerReached(error) || (wasWaiting && isServerBusy(error)),
        isServerBusy: isServerBusy(error),
      })
      // Updates `isPhotoKept` in the draft, which determines how long the draft is kept.
      if (wasWaiting || this.state.isPhotoKept) this.#saveDraft(blob)
      return throwUnlessApiError(error)
    }
    if (this.state.mode === 'single') await this.#countResults()
  }

  /**
   * Starts revealing the bricks. Called when the frame has moved over the whole photo, or the user has
   * skipped that animation.
   */
  async revealStarted(): Promise<void> {
    const { status, isRevealStarted, partBoxes } = this.state
    if (status !== 'processing' || isRevealStarted) return
    this.emit({ isRevealStarted: true })
    if (partBoxes.length === 0) return this.#finishScan()

    const isCurrent = this.#isCurrent
    const intervalMs = prefersReducedMotion() ? 0 : revealIntervalMs(partBoxes.length)
    const startTime = performance.now()
    while (this.state.partsCount < partBoxes.length) {
      // The elapsed time determines how many bricks are shown, so that slow phones and paused pages catch up.
      const dueCount = Math.floor((performance.now() - startTime + revealTickMs) / intervalMs)
      this.#reveal(Math.min(dueCount, partBoxes.length))
      await wait(revealTickMs)
      if (!isCurrent()) return
    }
    this.emit({ shownBoxes: partBoxes, isRevealFinished: true })
    if (this.state.mode !== 'single' || this.state.resultsStatus === 'success') this.#finishScan()
  }

  /** Reveals all remaining bricks at once. */
  revealSkipped(): void {
    const { isRevealStarted, isRevealFinished, partBoxes } = this.state
    if (isRevealStarted && !isRevealFinished) this.#reveal(partBoxes.length)
  }

  /**
   * Saves the scan and notifies the rest of the app. Returns `outdated` if there is nothing to save, or if
   * the user has left the scanner or started another scan meanwhile.
   */
  async scanFinishRequested(): Promise<'saved' | 'failed' | 'outdated'> {
    const { api, events, scans } = this.services
    let scan = this.state
    const photo = this.#photo
    const isCurrent = this.#isCurrent
    const { scanId } = scan
    const { userId } = this.services.auth.state
    if (scan.status !== 'finish' || scan.finishStatus === 'loading' || scan.finishStatus === 'success')
      return 'outdated'
    this.emit({ finishStatus: 'loading' })
    savingScanIds.add(scanId)
    if (scan.mode === 'multiscan') scans.pocketAdded(scan.pocketNumber)
    let pocket: number | undefined
    try {
      try {
        pocket = await commitScanDraft(api, scan)
      } catch (error) {
        // Another scan has replaced the draft on the server.
        if (loadStatusOf(error) !== 'gone' || !photo) throw error
        const resentScan = await this.#sendAgain(scan, photo, isCurrent)
        if (!resentScan) return 'outdated'
        scan = resentScan
        pocket = await commitScanDraft(api, scan)
      }
    } catch (error) {
      this.analytics.savingFailed(error, scan)
      if (isCurrent()) this.emit({ finishStatus: 'error' })
      else if (this.isClosed && photo && scan.mode === 'multiscan')
        unsavedPockets.push({ userId, scan, photo: photo.blob })
      // The server may have saved the scan before the connection was lost.
      if (!isServerReached(error)) reloadOnceReconnected(events)
      throwUnlessApiError(error)
      return 'failed'
    } finally {
      savingScanIds.delete(scanId)
    }
    this.#announceSaved(scan, pocket)
    if (await this.#hasDraftOf(scanId, scan.scanId)) this.#deleteDraft()
    if (!isCurrent()) return 'outdated'
    this.emit({ finishStatus: 'success' })
    return 'saved'
  }

  /** `pocket`: number of the pocket into which the server has turned the previous quick-play scan. */
  #announceSaved(scan: ScannerState, pocket: number | undefined): void {
    const { events, preferences } = this.services
    this.analytics.scanSaved(scan)
    events.send('PartsChanged', {
      source: scan.mode,
      ...(scan.mode === 'single' && scan.pile && { pile: scan.pile }),
    })
    if (pocket) events.send('PileMovedToPocket', { pocket })
    if (scan.mode === 'single') {
      incrementCounter(preferences, 'scanner_sent_captures_count')
      incrementCounter(preferences, 'scanner_sent_parts_count', scan.partsCount)
    }
  }

  /**
   * Sends the photo of a scan again, and returns the new scan. Returns null if the user has taken a newer
   * photo for quick play, which this one must not replace.
   */
  async #sendAgain(
    scan: ScannerState,
    photo: ScanPhoto,
    isCurrent: () => boolean,
  ): Promise<ScannerState | null> {
    const isNewest = isCurrent() || (await this.#hasDraftOf(scan.scanId))
    if (scan.mode === 'single' && !isNewest) return null
    const recognisedScan = await this.#uploadPhoto(photo)
    if (isCurrent()) this.emit(recognisedScan)
    const resentScan = { ...scan, ...recognisedScan }
    if (isNewest) await this.drafts.save({ scan: resentScan, photo: photo.blob }).catch(() => undefined)
    return resentScan
  }

  #uploadPhoto({ blob, isDemo }: ScanPhoto, options?: Pick<RequestOptions, 'signal' | 'onUploadProgress'>) {
    const { api, remoteConfig } = this.services
    const upload = { photo: blob, isDemo, config: remoteConfig.scanConfigVariationOverride }
    return saveScanDraft(api, upload, options)
  }

  /** Repeats the step that has failed: sending the photo, or counting ideas and puzzles. */
  async scanRetried(): Promise<void> {
    if (this.state.status === 'error' && this.#photo) await this.scanPhotoSubmitted(this.#photo)
    else if (this.state.resultsStatus === 'error') await this.#countResults()
  }

  /** Discards the photo, so that the user can take another one. */
  scanSessionReset(): void {
    this.#cancelPrevious()
    this.#deleteDraft()
    this.#photo = undefined
    this.emit({ ...initialScan, status: 'initial', isPhotoKept: false })
  }

  /**
   * Suggested number for a new pocket. While the pockets can't be loaded, it also follows from the numbers
   * that are stored on the phone.
   */
  get nextPocketNumber(): number {
    const { scans, userParts } = this.services
    const { status, nextScanNumber } = scans.state
    if (status === 'success') return nextScanNumber
    const storedNumbers = userParts.state.data.multiscan.items.map(({ number }) => number)
    return Math.max(
      nextScanNumber,
      ...storedNumbers.filter((number) => number < maxScanNumber).map((n) => n + 1),
    )
  }

  pocketNumberChosen(pocketNumber: number, pocketName: string): void {
    this.emit({ needsPocketNumber: false, pocketNumber, pocketName })
  }

  warningShown(): void {
    this.analytics.warningShown(this.state)
    this.emit({ needsWarning: false })
  }

  /** Waits until the pending load has finished, but no longer than `pocketsTimeoutMs`. */
  async #waitUntilLoaded(holder: StateHolder<{ readonly status: LoadStatus }>): Promise<void> {
    const loadingFinished = new Promise((resolve) => this.onClose(holder.on('status', resolve)))
    await Promise.race([loadingFinished, wait(pocketsTimeoutMs)])
  }

  #cancelPrevious(): () => boolean {
    this.#upload.abort()
    this.#upload = new AbortController()
    this.#isCurrent = this.#latestPhoto()
    return this.#isCurrent
  }

  async #countResults(): Promise<void> {
    const { api, preferences } = this.services
    const isCurrent = this.#isCurrent
    this.emit({ resultsStatus: 'loading' })
    try {
      const [ideasCount, puzzlesCount] = await Promise.all([
        countIdeas(api),
        this.state.isDemo ? 0 : countPuzzles(api),
      ])
      if (!isCurrent()) return
      if (
        puzzlesCount > 0 &&
        !preferences.get(didSolveFirstPuzzlePreference) &&
        !preferences.has(firstPuzzleScanDatePreference)
      )
        preferences.set(firstPuzzleScanDatePreference, Date.now())
      incrementCounter(preferences, 'scanner_captures_count')
      incrementCounter(preferences, 'scanning_parts_count', this.state.partBoxes.length)
      this.emit({ ideasCount, puzzlesCount, resultsStatus: 'success' })
      if (this.state.isRevealFinished) this.#finishScan()
    } catch (error) {
      if (!isCurrent()) return
      this.analytics.resultsFailed(error, this.state)
      this.emit({ resultsStatus: 'error' })
      throwUnlessApiError(error)
    }
  }

  /**
   * Reveals bricks until `partsCount` are visible. Once ten are highlighted, each new one replaces an earlier
   * one.
   */
  #reveal(partsCount: number): void {
    const { partBoxes } = this.state
    const shownBoxes: Box[] = [...this.state.shownBoxes]
    for (let index = this.state.partsCount; index < partsCount; index++)
      shownBoxes[index < maxHighlightedBricks ? index : (index + 1) % maxHighlightedBricks] =
        partBoxes[index]!
    this.emit({ partsCount, shownBoxes })
  }

  #finishScan(): void {
    this.emit({ status: 'finish', needsWarning: !this.state.quality.isGood })
    this.analytics.scanFinished(this.state)
    if (this.#photo && hasResults(this.state)) this.#saveDraft(this.#photo.blob)
    else this.#deleteDraft()
  }

  #saveDraft(photo: Blob): void {
    this.drafts.save({ scan: this.state, photo }).catch((error: unknown) => {
      console.warn('The scan draft could not be saved:', error)
      this.emit({ isStorageBlocked: true })
    })
  }

  /** Whether the stored draft belongs to one of these scans. The photo of a newer scan replaces it. */
  async #hasDraftOf(...scanIds: readonly string[]): Promise<boolean> {
    const draft = await this.drafts.read(this.state).catch(() => undefined)
    return draft !== undefined && scanIds.includes(draft.scan.scanId)
  }

  #deleteDraft(): void {
    this.drafts.delete(this.state).catch(() => undefined)
  }
}

/**
 * Returns the delay between two revealed bricks. It is shorter for large scans, so that revealing 1,000
 * bricks takes no longer than revealing 250.
 */
function revealIntervalMs(partsCount: number): number {
  if (partsCount <= 250) return 30
  return partsCount <= 500 ? 15 : 7
}
