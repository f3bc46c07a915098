import { incrementCounter } from '../../../core/analytics/user-counters'
import {
  loadStatusOf,
  isServerReached,
  isBusy,
  type RequestOptions,
  throwUnlessApiError,
} from '../../../core/api/api'
import type { LoadStatus } from '../../../core/models/load-status'
import type { Box } from '../../../core/models/pile-part'
import type { PickServices } from '../../../core/services'
import { didSolveFirstPuzzlePreference } from '../../../core/settings/first-puzzle'
import { StateHolder } from '../../../core/state-holder'
import { preloadImages } from '../../../core/storage/image-cache'
import { numberPreference } from '../../../core/storage/preferences'
import { wait } from '../../../core/wait'
import { prefersReducedMotion } from '../../../design-system/tokens/motion-token'
import type { AccelerometerReading } from '../../../platform/motion-sensor'
import type { ScanPhoto } from '../camera/scan-camera-bloc'
import { countIdeas, countPuzzles, saveScanDraft, sortInReadingOrder, commitScanDraft } from './api'
import type { ScanAnalytics } from './scan-analytics'
import { browserDrafts, type DraftStore } from './scan-draft'
import { checkScanQuality, defaultLimits, readScanQualityLimits } from './scan-quality'
import { hasResults, initialScan, type ScannerMode, type ScannerState } from './scanner-state'

type ScannerServices = PickServices<'api' | 'events' | 'preferences' | 'remoteConfig' | 'scans'>

/** What a chosen picture counts as: nobody knows how the phone was held. */
const flatReading: AccelerometerReading = { x: 0, y: 0, z: 1 }
/** How many parts stand out while they are revealed. */
const maxHighlightedParts = 10
/** In milliseconds. Parts that come faster light up together: nobody sees the difference, and slow phones need the time. */
const revealTickMs = 30
/** In milliseconds: how long the scanner waits for what comes after it. */
const pocketsTimeoutMs = 1000

const firstPuzzleScanDatePreference = numberPreference('firstPuzzleScanDateKey')

/** From a photo to a scan that is kept. */
export class ScannerBloc extends StateHolder<ScannerState> {
  /** The server may know better ones; no scan waits for them. */
  #limits = defaultLimits
  /** Each photo, and each return to none, ends what still runs for the one before. */
  readonly #newestPhoto = this.createLatestGuard()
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
        // What is being kept is forgotten once that is done.
        if (status !== 'initial' && finishStatus !== 'loading' && !isPhotoKept) this.#deleteDraft()
      },
      services.events.on('ConnectionRestored', () => {
        // A photo that the server could not read it can't read now.
        if (this.state.status !== 'error' || this.state.isPhotoKept) void this.scanRetried()
      }),
    )
    analytics.scannerShown(this.state)
  }

  /**
   * Goes on with the scan that the page was lost with; gives its photo. Without one, a new pocket asks for its number.
   * To be called before anything else is scanned.
   */
  async draftRequested(isDemo: boolean): Promise<Blob | undefined> {
    const photo = await this.#restoreDraft(isDemo)
    if (photo || this.state.mode === 'single') return photo
    const { scans } = this.services
    // The next number is known only then.
    if (scans.state.status === 'initial') await this.#waitUntilLoaded(scans)
    this.emit({ needsPocketNumber: true })
    return undefined
  }

  async #restoreDraft(isDemo: boolean): Promise<Blob | undefined> {
    const { mode } = this.state
    const draft = await this.drafts.read({ mode, isDemo }).catch(() => undefined)
    if (!draft || this.isClosed || this.state.status !== 'initial') return undefined
    const { scan, photo: blob } = draft
    // How the phone was held then is no longer known.
    const photo = { blob, isDemo, isFromFile: true, tilt: null }
    if (scan.status === 'finish') {
      this.#cancelPrevious()
      this.#photo = photo
      this.emit({ ...scan, finishStatus: 'initial', needsWarning: false })
      this.#saveDraft(blob)
    } else {
      this.emit({ isPhotoKept: true })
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
    this.emit({ ...initialScan, isDemo, status: 'preparing' })
    this.#saveDraft(blob)
    this.analytics.scanStarted(blob.size, this.state)
    try {
      const draft = await this.#uploadPhoto(photo, {
        signal: this.#upload.signal,
        onUploadProgress: (sentPercent) => isCurrent() && this.emit({ sentPercent }),
      })
      const duration = elapsedSeconds()
      if (!isCurrent()) return
      const partBoxes = sortInReadingOrder(draft.recognitionItems).map(({ boundingBox }) => boundingBox)
      const shot = {
        mode: this.state.mode,
        boxes: partBoxes,
        tilt: isFromFile ? flatReading : tilt,
        duration,
      }
      const quality = checkScanQuality(shot, this.#limits)
      this.emit({ status: 'processing', isPhotoKept: false, ...draft, partBoxes, quality })
      // The review of a pocket begins with it.
      if (this.state.mode === 'multiscan') preloadImages([draft.imageUrl])
    } catch (error) {
      if (!isCurrent()) return
      this.analytics.detectionFailed(error, blob.size, elapsedSeconds(), this.state)
      this.emit({
        status: 'error',
        sentPercent: null,
        isPhotoKept: !isServerReached(error),
        isServerBusy: isBusy(error),
      })
      return throwUnlessApiError(error)
    }
    if (this.state.mode === 'single') await this.#countResults()
  }

  /** Once the frame has finished its way over the photo. */
  async revealStarted(): Promise<void> {
    const { status, isRevealStarted, partBoxes } = this.state
    if (status !== 'processing' || isRevealStarted) return
    this.emit({ isRevealStarted: true })
    if (partBoxes.length === 0) return this.#finishScan()

    const isCurrent = this.#isCurrent
    const intervalMs = prefersReducedMotion() ? 0 : revealIntervalMs(partBoxes.length)
    const startTime = performance.now()
    while (this.state.partsCount < partBoxes.length) {
      // By the clock: a slow phone, or one that was put away, catches up.
      const dueCount = Math.floor((performance.now() - startTime + revealTickMs) / intervalMs)
      this.#reveal(Math.min(dueCount, partBoxes.length))
      await wait(revealTickMs)
      if (!isCurrent()) return
    }
    this.emit({ shownBoxes: partBoxes, isRevealFinished: true })
    if (this.state.mode !== 'single' || this.state.resultsStatus === 'success') this.#finishScan()
  }

  /** All parts that are still to come light up at once. */
  revealSkipped(): void {
    const { isRevealStarted, isRevealFinished, partBoxes } = this.state
    if (isRevealStarted && !isRevealFinished) this.#reveal(partBoxes.length)
  }

  /**
   * Keeps the scan, and tells all that hangs on the user's parts. Gives whether the user goes on from it: once, and not
   * when another photo has come meanwhile.
   */
  async scanFinishRequested(): Promise<boolean> {
    const { api, events, preferences } = this.services
    let scan = this.state
    const photo = this.#photo
    const isCurrent = this.#isCurrent
    if (scan.status !== 'finish' || scan.finishStatus === 'loading' || scan.finishStatus === 'success')
      return false
    this.emit({ finishStatus: 'loading' })
    let pocket: number | undefined
    try {
      pocket = await commitScanDraft(api, scan).catch(async (error: unknown) => {
        // Another scan has taken its place on the server.
        if (loadStatusOf(error) !== 'gone' || !photo) throw error
        const draft = await this.#uploadPhoto(photo)
        scan = { ...scan, ...draft }
        if (isCurrent()) {
          this.emit(draft)
          this.#saveDraft(photo.blob)
        }
        return commitScanDraft(api, scan)
      })
    } catch (error) {
      this.analytics.savingFailed(error, scan)
      if (isCurrent()) this.emit({ finishStatus: 'error' })
      throwUnlessApiError(error)
      return false
    }
    this.analytics.scanSaved(scan)
    // Else another photo's has taken its place.
    if (this.#photo === photo) this.#deleteDraft()
    events.send('PartsChanged', {
      source: scan.mode,
      ...(scan.mode === 'single' && scan.pile && { pile: scan.pile }),
    })
    if (pocket) events.send('PileMovedToPocket', { pocket })
    if (scan.mode === 'single') {
      incrementCounter(preferences, 'scanner_sent_captures_count')
      incrementCounter(preferences, 'scanner_sent_parts_count', scan.partsCount)
    }
    if (!isCurrent()) return false
    this.emit({ finishStatus: 'success' })
    return true
  }

  #uploadPhoto({ blob, isDemo }: ScanPhoto, options?: Pick<RequestOptions, 'signal' | 'onUploadProgress'>) {
    const { api, remoteConfig } = this.services
    const upload = { photo: blob, isDemo, config: remoteConfig.scanConfigVariationOverride }
    return saveScanDraft(api, upload, options)
  }

  /** Sends the same photo again, or asks again for what can be built from it: whatever failed. */
  async scanRetried(): Promise<void> {
    if (this.state.status === 'error' && this.#photo) await this.scanPhotoSubmitted(this.#photo)
    else if (this.state.resultsStatus === 'error') await this.#countResults()
  }

  /** Forgets the photo; the next one may come. */
  scanSessionReset(): void {
    this.#cancelPrevious()
    this.#deleteDraft()
    this.#photo = undefined
    this.emit({ ...initialScan, status: 'initial', isPhotoKept: false })
  }

  /** What the pocket is called unless the user says otherwise. */
  get nextPocketNumber(): number {
    return this.services.scans.state.nextScanNumber
  }

  pocketNumberChosen(pocketNumber: number, pocketName: string): void {
    this.emit({ needsPocketNumber: false, pocketNumber, pocketName })
  }

  warningShown(): void {
    this.analytics.warningShown(this.state)
    this.emit({ needsWarning: false })
  }

  /** Waits for the load that is under way, but not for long. */
  async #waitUntilLoaded(holder: StateHolder<{ readonly status: LoadStatus }>): Promise<void> {
    const loadingFinished = new Promise((resolve) => this.onClose(holder.on('status', resolve)))
    await Promise.race([loadingFinished, wait(pocketsTimeoutMs)])
  }

  #cancelPrevious(): () => boolean {
    this.#upload.abort()
    this.#upload = new AbortController()
    this.#isCurrent = this.#newestPhoto()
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

  /** Lights up parts until there are so many; each takes the place of the oldest that still stands out. */
  #reveal(partsCount: number): void {
    const { partBoxes } = this.state
    const shownBoxes: Box[] = [...this.state.shownBoxes]
    for (let index = this.state.partsCount; index < partsCount; index++)
      shownBoxes[index < maxHighlightedParts ? index : (index + 1) % maxHighlightedParts] = partBoxes[index]!
    this.emit({ partsCount, shownBoxes })
  }

  #finishScan(): void {
    this.emit({ status: 'finish', needsWarning: !this.state.quality.isGood })
    this.analytics.scanFinished(this.state)
    if (this.#photo && hasResults(this.state)) this.#saveDraft(this.#photo.blob)
    else this.#deleteDraft()
  }

  #saveDraft(photo: Blob): void {
    this.drafts
      .save({ scan: this.state, photo })
      .catch((error: unknown) => console.warn('The scan draft could not be saved:', error))
  }

  #deleteDraft(): void {
    this.drafts.delete(this.state).catch(() => undefined)
  }
}

/** In milliseconds: large piles take no longer than middling ones. */
function revealIntervalMs(partsCount: number): number {
  if (partsCount <= 250) return 30
  return partsCount <= 500 ? 15 : 7
}
