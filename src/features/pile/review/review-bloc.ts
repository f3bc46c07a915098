import { LoadingHolder } from '../../../core/loading-holder'
import type { LoadStatus } from '../../../core/models/load-status'
import { isUnknown, type PartShape } from '../../../core/models/part-shape'
import type { Brick } from '../../../core/models/brick'
import type { ScanSummary } from '../../../core/models/scan-summary'
import type { PickServices } from '../../../core/services'
import type { Preference } from '../../../core/storage/preferences'
import { fetchPile, updateScan } from '../api'
import { colourOf } from '../bricks/brick-filter'
import type { ColourChoice, BrickServices } from '../bricks/bricks-page-bloc'
import { EditableBricks } from '../bricks/editable-bricks'
import type { ReviewAnalytics } from './review-analytics'

declare module '../../../core/events' {
  interface AppEvents {
    /**
     * Sent when the review closes. `verifiedParts`: number of its bricks that the user has reviewed so far.
     */
    ReviewClosed: { readonly scanId: string; readonly verifiedParts: number; readonly totalParts: number }
  }
}

/** The user checks the boxes around the bricks, then the shapes, then the colours. */
export const scanEditSteps = ['detection', 'classification', 'colorize'] as const
export type ScanEditStep = (typeof scanEditSteps)[number]

/** The scan and the bricks that a review starts with. */
export interface ReviewedPile {
  readonly scan: Pick<ScanSummary, 'id' | 'scanNumber' | 'verifiedParts' | 'imageUrl'>
  readonly parts: readonly Brick[]
}

export interface ReviewState {
  readonly status: LoadStatus
  readonly scan: ReviewedPile['scan'] | null
  readonly step: ScanEditStep
  /**
   * Number of bricks that the user has scrolled past. `verifiedParts` also counts corrected bricks further
   * down the list.
   */
  readonly viewedBricks: number
  /** How far the user has scrolled through the shapes. */
  readonly viewedPercent: number
  /** Colours of the bricks when the step began. Their order stays the same during the step. */
  readonly colours: readonly string[]
  readonly selectedColor: string
  /** Ids of the bricks selected for a joint change; null unless the user is selecting bricks. */
  readonly picked: ReadonlySet<string> | null
}

interface ReviewPosition {
  readonly scanId: string
  readonly step: ScanEditStep
}

/** The step at which an interrupted review resumes, for example after the phone has closed the app. */
const reviewPositionPreference: Preference<ReviewPosition | null> = {
  key: 'scanEditLeftAtKey',
  fallback: null,
  accepts: (stored): stored is ReviewPosition =>
    typeof stored === 'object' &&
    stored !== null &&
    'step' in stored &&
    scanEditSteps.some((step) => step === stored.step),
}

/** Delay between the last scrolling and saving the progress. */
const saveDelayMs = 1000

/** Guides through the review of a scan. Every correction is saved immediately. */
export class ReviewBloc extends LoadingHolder<ReviewState> {
  readonly pile: EditableBricks
  readonly load = this.createLoader({
    request: () => fetchPile(this.services.api, this.scanId),
    onSuccess: (pile) => this.#applyLoaded(pile),
    onStatus: (status) => this.emit({ status }),
  })
  /**
   * Ids of the bricks that the user has corrected. They count as reviewed even before the user
   * scrolls past them.
   */
  readonly #corrected = new Set<string>()
  #savedVerifiedParts = 0
  #saveTimer: ReturnType<typeof setTimeout> | undefined

  constructor(
    readonly services: BrickServices & PickServices<'preferences'>,
    readonly analytics: ReviewAnalytics,
    private readonly scanId = '',
    loadedPile?: ReviewedPile,
  ) {
    super(services.events, {
      status: 'initial',
      scan: null,
      step: 'detection',
      viewedBricks: 0,
      viewedPercent: 0,
      colours: [],
      selectedColor: '',
      picked: null,
    })
    // Other pages reload after `PartsChanged`. They are hidden during a review, so a delay of 60 s avoids
    // needless reloads.
    this.pile = new EditableBricks(services, (brick) => brick.scanId === this.state.scan?.id, 60_000)
    this.onClose(() => void this.#finish())
    if (loadedPile) this.#applyLoaded(loadedPile)
    else void this.load()
  }

  #applyLoaded({ scan, parts }: ReviewedPile): void {
    this.#savedVerifiedParts = scan.verifiedParts
    this.emit({ scan, viewedBricks: scan.verifiedParts, viewedPercent: 0 })
    this.pile.bricksLoaded(parts)
    const savedPosition = this.services.preferences.get(reviewPositionPreference)
    const step = savedPosition?.scanId === scan.id ? savedPosition.step : this.state.step
    this.emit({ status: 'success', step, ...this.#resetColours() })
    this.analytics.stepShown(this)
    // Loads the catalogue early, so that it is ready when the user taps a brick.
    this.services.catalogue.loadIfStale()
  }

  /** Colours of the bricks. The selected colour stays in the list even if no brick has it any more. */
  get colours(): readonly string[] {
    const { colours, selectedColor } = this.state
    const currentColours = new Set(this.pile.state.bricks.map(colourOf))
    return [...new Set([...colours, ...currentColours])].filter(
      (name) => currentColours.has(name) || name === selectedColor,
    )
  }

  /** Number of bricks that haven't been removed. */
  get totalParts(): number {
    return this.pile.state.bricks.filter((brick) => brick.isAvailable).length
  }

  stepChanged(step: ScanEditStep): void {
    if (step === this.state.step) return
    this.emit({ step, picked: null, ...this.#resetColours() })
    const { scan } = this.state
    if (scan) this.services.preferences.set(reviewPositionPreference, { scanId: scan.id, step })
    this.analytics.stepShown(this)
    void this.#saveVerifiedParts()
  }

  #resetColours(): Pick<ReviewState, 'colours' | 'selectedColor'> {
    const colours = [...new Set(this.pile.state.bricks.map(colourOf))]
    return { colours, selectedColor: colours[0] ?? '' }
  }

  /** Returns false if this is the first step. */
  stepBack(): boolean {
    const previousStep = scanEditSteps[scanEditSteps.indexOf(this.state.step) - 1]
    if (previousStep) this.stepChanged(previousStep)
    return previousStep !== undefined
  }

  /**
   * Called while the user scrolls through the shapes. Bricks count as reviewed once the user has scrolled
   * past them.
   */
  viewedPercentReported(percent: number): void {
    const viewedPercent = Math.max(this.state.viewedPercent, percent)
    if (viewedPercent === this.state.viewedPercent) return
    const recognised = countRecognisedBricks(this.pile.state.bricks)
    const viewed = Math.floor((recognised * viewedPercent) / 100)
    this.emit({
      viewedPercent,
      viewedBricks: viewedPercent === 100 ? recognised : Math.max(viewed, this.state.viewedBricks),
    })
    // The progress is saved during the review, because the phone may close the app without notice.
    clearTimeout(this.#saveTimer)
    this.#saveTimer = setTimeout(() => void this.#saveVerifiedParts(), saveDelayMs)
  }

  colorSelected(selectedColor: string): void {
    this.emit({ selectedColor, picked: null })
  }

  /** Selects or deselects a brick. Deselecting the last one ends the selection. */
  selectionToggled({ partId }: Brick): void {
    const picked = new Set(this.state.picked)
    if (!picked.delete(partId)) picked.add(partId)
    this.emit({ picked: picked.size > 0 ? picked : null })
  }

  selectionSet(bricks: readonly Brick[]): void {
    this.emit({ picked: bricks.length > 0 ? new Set(bricks.map(({ partId }) => partId)) : null })
  }

  get pickedBricks(): readonly Brick[] {
    const { picked } = this.state
    return picked ? this.pile.state.bricks.filter(({ partId }) => picked.has(partId)) : []
  }

  bricksReplaced(bricks: readonly Brick[], shape: PartShape): Promise<void> {
    this.emit({ picked: null })
    for (const { partId } of bricks) this.#corrected.add(partId)
    return this.pile.bricksChanged(bricks, shape)
  }

  /**
   * If the user has corrected a single doubtful brick, returns the next doubtful one, so that the part finder
   * can continue with it. Otherwise returns an empty list.
   */
  nextDoubtful(namedBricks: readonly Brick[]): readonly Brick[] {
    const [namedBrick] = namedBricks
    if (!namedBrick || namedBricks.length > 1 || !isDoubtful(namedBrick)) return []
    const { bricks } = this.pile.state
    const index = bricks.findIndex(({ partId }) => partId === namedBrick.partId)
    const next = [...bricks.slice(index + 1), ...bricks.slice(0, index)].find(
      (brick) => brick.isAvailable && isDoubtful(brick),
    )
    return next ? [next] : []
  }

  bricksColored(bricks: readonly Brick[], { name, isTransparent }: ColourChoice): Promise<void> {
    this.emit({ picked: null })
    return this.pile.bricksChanged(bricks, { colorName: name, isTransparent })
  }

  /** Number of reviewed bricks. After scrolling to the end, these are all bricks that have a part number. */
  get verifiedParts(): number {
    return this.#countVerifiedParts(this.pile.state.bricks)
  }

  #countVerifiedParts(bricks: readonly Brick[]): number {
    const recognised = countRecognisedBricks(bricks)
    const { viewedPercent, viewedBricks } = this.state
    if (viewedPercent === 100) return recognised
    const correctedLater = bricks.slice(viewedBricks).filter(({ partId }) => this.#corrected.has(partId))
    const verified = viewedBricks + countRecognisedBricks(correctedLater)
    return Math.max(Math.min(recognised, verified), this.#savedVerifiedParts)
  }

  async #saveVerifiedParts(): Promise<void> {
    const { scan } = this.state
    const verifiedPartCount = this.#countVerifiedParts(await this.pile.whenSaved())
    if (!scan || verifiedPartCount === this.#savedVerifiedParts) return
    // A failed request is ignored, because the next step or the end of the review saves the number again.
    await updateScan(this.services.api, scan.id, { verifiedPartCount }).then(
      () => (this.#savedVerifiedParts = verifiedPartCount),
      () => undefined,
    )
  }

  async #finish(): Promise<void> {
    clearTimeout(this.#saveTimer)
    const { scan } = this.state
    const { events, preferences } = this.services
    preferences.remove(reviewPositionPreference)
    const { verifiedParts, totalParts } = this
    if (!scan) return this.pile.close()
    events.send('ReviewClosed', {
      scanId: scan.id,
      verifiedParts: Math.min(verifiedParts, totalParts),
      totalParts,
    })
    await this.#saveVerifiedParts()
    // Closing `pile` lets other pages reload. Before saving, they would get the previous number of reviewed
    // bricks.
    this.pile.close()
    events.send('PartsChanged', {})
  }
}

/**
 * Below this score, the recognised shape is usually wrong, but the right one is nearly always among the other
 * guesses.
 */
const minConfidence = 0.6

export function isDoubtful({ partNum, score }: Brick): boolean {
  return partNum === 'Unrecognized' || score < minConfidence
}

/** Counts the bricks that have a part number and haven't been removed. */
function countRecognisedBricks(bricks: readonly Brick[]): number {
  return bricks.filter((brick) => brick.isAvailable && !isUnknown(brick)).length
}
