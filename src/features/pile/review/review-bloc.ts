import { LoadingHolder } from '../../../core/loading-holder'
import type { LoadStatus } from '../../../core/models/load-status'
import { isUnknown, type PartShape } from '../../../core/models/part-shape'
import type { PilePart } from '../../../core/models/pile-part'
import type { ScanSummary } from '../../../core/models/scan-summary'
import type { PickServices } from '../../../core/services'
import type { Preference } from '../../../core/storage/preferences'
import { fetchPile, updatePomScan } from '../api'
import { colourOf } from '../parts/part-filter'
import type { ColourChoice, PartServices } from '../parts/parts-page-bloc'
import { PileParts } from '../parts/pile-parts'
import type { ReviewAnalytics } from './review-analytics'

declare module '../../../core/events' {
  interface AppEvents {
    /** A scan has been reviewed, at least in part. */
    PilePartsChanged: { readonly scanId: string; readonly verifiedParts: number }
  }
}

/** Has every brick its box, is each what it was taken for, and are the colours right? */
export const scanEditSteps = ['detection', 'classification', 'colorize'] as const
export type ScanEditStep = (typeof scanEditSteps)[number]

/** A pocket with its bricks. */
export interface ReviewedPile {
  readonly scan: Pick<ScanSummary, 'id' | 'scanNumber' | 'verifiedParts' | 'imageUrl'>
  readonly parts: readonly PilePart[]
}

export interface ReviewState {
  readonly status: LoadStatus
  readonly scan: ReviewedPile['scan'] | null
  readonly step: ScanEditStep
  /** How many bricks the user has looked at and found right, as they were then: see `verifiedParts` for now. */
  readonly viewedParts: number
  /** How far the user has looked through the shapes. */
  readonly viewedPercent: number
  /** In the order that they had when the step began. */
  readonly colours: readonly string[]
  readonly selectedColor: string
  /** Several bricks that are to be changed together, by id; null while none are being picked. */
  readonly picked: ReadonlySet<string> | null
}

interface ReviewPosition {
  readonly scanId: string
  readonly step: ScanEditStep
}

/** Where a review stands, for when the phone ends the app in its middle. */
const reviewPositionPreference: Preference<ReviewPosition | null> = {
  key: 'scanEditLeftAtKey',
  fallback: null,
  accepts: (stored): stored is ReviewPosition =>
    typeof stored === 'object' &&
    stored !== null &&
    'step' in stored &&
    scanEditSteps.some((step) => step === stored.step),
}

/** In milliseconds: how long the user rests on the list before its progress is saved. */
const saveDelayMs = 1000

/** The review of a pocket, step by step. All that is put right is saved at once. */
export class ReviewBloc extends LoadingHolder<ReviewState> {
  readonly pile: PileParts
  readonly load = this.createLoader({
    request: () => fetchPile(this.services.api, this.scanId),
    onSuccess: (pile) => this.#applyLoaded(pile),
    onStatus: (status) => this.emit({ status }),
  })
  /** Bricks that the user has put right, by id: they count, however far down the list they are. */
  readonly #corrected = new Set<string>()
  #savedVerifiedParts = 0
  #saveTimer: ReturnType<typeof setTimeout> | undefined

  constructor(
    readonly services: PartServices & PickServices<'preferences'>,
    readonly analytics: Pick<ReviewAnalytics, keyof ReviewAnalytics>,
    private readonly scanId = '',
    loadedPile?: ReviewedPile,
  ) {
    super(services.events, {
      status: 'initial',
      scan: null,
      step: 'detection',
      viewedParts: 0,
      viewedPercent: 0,
      colours: [],
      selectedColor: '',
      picked: null,
    })
    // No other screen can be seen meanwhile, and each would ask the server after every brick.
    this.pile = new PileParts(services, (part) => part.scanId === this.state.scan?.id, 60_000)
    this.onClose(() => void this.#finish())
    if (loadedPile) this.#applyLoaded(loadedPile)
    else void this.load()
  }

  #applyLoaded({ scan, parts }: ReviewedPile): void {
    this.#savedVerifiedParts = scan.verifiedParts
    this.emit({ scan, viewedParts: scan.verifiedParts, viewedPercent: 0 })
    this.pile.partsLoaded(parts)
    const savedPosition = this.services.preferences.get(reviewPositionPreference)
    const step = savedPosition?.scanId === scan.id ? savedPosition.step : this.state.step
    this.emit({ status: 'success', step, ...this.#resetColours() })
    this.analytics.stepShown(this)
    // So that it is there at the first tap on a brick.
    this.services.catalogue.loadIfStale()
  }

  /** Those of the bricks. The chosen one stays, even when it has run out. */
  get colours(): readonly string[] {
    const { colours, selectedColor } = this.state
    const currentColours = new Set(this.pile.state.parts.map(colourOf))
    return [...new Set([...colours, ...currentColours])].filter(
      (name) => currentColours.has(name) || name === selectedColor,
    )
  }

  /** Bricks that are still there. */
  get totalParts(): number {
    return this.pile.state.parts.filter((part) => part.isAvailable).length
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
    const colours = [...new Set(this.pile.state.parts.map(colourOf))]
    return { colours, selectedColor: colours[0] ?? '' }
  }

  /** Gives whether there was a step before. */
  stepBack(): boolean {
    const previousStep = scanEditSteps[scanEditSteps.indexOf(this.state.step) - 1]
    if (previousStep) this.stepChanged(previousStep)
    return previousStep !== undefined
  }

  /** Looking through the shapes is what counts as a review. */
  viewedPercentReported(percent: number): void {
    const viewedPercent = Math.max(this.state.viewedPercent, percent)
    if (viewedPercent === this.state.viewedPercent) return
    const recognised = countRecognisedParts(this.pile.state.parts)
    const viewed = Math.floor((recognised * viewedPercent) / 100)
    this.emit({
      viewedPercent,
      viewedParts: viewedPercent === 100 ? recognised : Math.max(viewed, this.state.viewedParts),
    })
    // A phone may end the app at any time, without a word.
    clearTimeout(this.#saveTimer)
    this.#saveTimer = setTimeout(() => void this.#saveVerifiedParts(), saveDelayMs)
  }

  colorSelected(selectedColor: string): void {
    this.emit({ selectedColor, picked: null })
  }

  /** The first brick that is picked starts the picking, the last one that is dropped ends it. */
  selectionToggled({ partId }: PilePart): void {
    const picked = new Set(this.state.picked)
    if (!picked.delete(partId)) picked.add(partId)
    this.emit({ picked: picked.size > 0 ? picked : null })
  }

  selectionSet(parts: readonly PilePart[]): void {
    this.emit({ picked: parts.length > 0 ? new Set(parts.map(({ partId }) => partId)) : null })
  }

  get pickedParts(): readonly PilePart[] {
    const { picked } = this.state
    return picked ? this.pile.state.parts.filter(({ partId }) => picked.has(partId)) : []
  }

  partsReplaced(parts: readonly PilePart[], shape: PartShape): Promise<void> {
    this.emit({ picked: null })
    for (const { partId } of parts) this.#corrected.add(partId)
    return this.pile.partsChanged(parts, shape)
  }

  /**
   * Whoever has named a brick that the server wasn't sure of is asked for the next such one at once: one tap for each,
   * until the user turns away.
   */
  nextDoubtful(namedParts: readonly PilePart[]): readonly PilePart[] {
    const [last] = namedParts
    if (!last || namedParts.length > 1 || !isDoubtful(last)) return []
    const { parts } = this.pile.state
    const index = parts.findIndex(({ partId }) => partId === last.partId)
    const next = [...parts.slice(index + 1), ...parts.slice(0, index)].find(
      (part) => part.isAvailable && isDoubtful(part),
    )
    return next ? [next] : []
  }

  partsColored(parts: readonly PilePart[], { name, isTransparent }: ColourChoice): Promise<void> {
    this.emit({ picked: null })
    return this.pile.partsChanged(parts, { colorName: name, isTransparent })
  }

  /** How many bricks count as reviewed: all that have a name once the user has looked through the list. */
  get verifiedParts(): number {
    return this.#countVerifiedParts(this.pile.state.parts)
  }

  #countVerifiedParts(parts: readonly PilePart[]): number {
    const recognised = countRecognisedParts(parts)
    const { viewedPercent, viewedParts } = this.state
    if (viewedPercent === 100) return recognised
    const correctedLater = parts.slice(viewedParts).filter(({ partId }) => this.#corrected.has(partId))
    const verified = viewedParts + countRecognisedParts(correctedLater)
    return Math.max(Math.min(recognised, verified), this.#savedVerifiedParts)
  }

  async #saveVerifiedParts(): Promise<void> {
    const { scan } = this.state
    const verifiedPartCount = this.#countVerifiedParts(await this.pile.whenSaved())
    if (!scan || verifiedPartCount === this.#savedVerifiedParts) return
    // The next step saves it again, and so does the end of the review.
    await updatePomScan(this.services.api, scan.id, { verifiedPartCount }).then(
      () => (this.#savedVerifiedParts = verifiedPartCount),
      () => undefined,
    )
  }

  async #finish(): Promise<void> {
    clearTimeout(this.#saveTimer)
    const { scan } = this.state
    const { events, preferences } = this.services
    preferences.remove(reviewPositionPreference)
    const verifiedParts = this.verifiedParts
    this.pile.close()
    if (!scan) return
    events.send('PilePartsChanged', { scanId: scan.id, verifiedParts })
    await this.#saveVerifiedParts()
    events.send('PartsChanged', {})
  }
}

/** Below this score the server errs more often than not, but its other guesses nearly always hold the answer. */
const minConfidence = 0.6

export function isDoubtful({ partNum, score }: PilePart): boolean {
  return partNum === 'Unrecognized' || score < minConfidence
}

/** Bricks that are there and have a name. */
function countRecognisedParts(parts: readonly PilePart[]): number {
  return parts.filter((part) => part.isAvailable && !isUnknown(part)).length
}
