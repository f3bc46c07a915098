import type { AnalyticsSource } from '../../core/analytics/source'
import { LoadingHolder } from '../../core/loading-holder'
import type { IdeaSummary } from '../../core/models/idea'
import type { Picture } from '../../core/models/image'
import type { LoadStatus } from '../../core/models/load-status'
import type { PilePart } from '../../core/models/pile-part'
import type { ScanMode } from '../../core/models/scan-mode'
import type { PickServices } from '../../core/services'
import { loadCachedFile, preloadImages } from '../../core/storage/image-cache'
import { isNetworkSlow } from '../../platform/connection'
import type { InstructionPage } from './api'
import { InstructionsLoader } from './instructions-loader'
import type { InstructionsAnalytics } from './instructions-analytics'
import { partsOfPage } from './page-parts'
import type { IdeaProgressService } from './progress/idea-progress-service'
import type { IdeaProgress } from './progress/records'

declare module '../../core/events' {
  interface AppEvents {
    /** The user has left an idea's instructions on this page, counted from 0. */
    InstructionPageChanged: { ideaId: string; page: number }
  }
}

export interface InstructionsArguments {
  ideaId: string
  source: AnalyticsSource
  /** Where the bricks come from; without it no part is marked as found or missing. */
  partsSource?: ScanMode
  /** What the page that opens the instructions knows already; fetched when absent. */
  idea?: IdeaSummary
  /** The user's pieces for this idea, from `partsSource`. */
  userParts?: readonly PilePart[]
}

/** One page at a time, all of them small, or the user's own photo with the parts of the page. */
type InstructionsViewMode = 'instructionList' | 'instructionGrid' | 'singleScanMap'

export interface InstructionsState {
  readonly status: LoadStatus
  readonly idea: IdeaSummary | null
  readonly pages: readonly InstructionPage[]
  /** Counted from 0. */
  readonly currentPageIndex: number
  readonly partsSource: ScanMode | null
  /** Of `userParts`. */
  readonly partsStatus: LoadStatus
  /** The user's pieces that the idea needs; null while nobody knows them. */
  readonly userParts: readonly PilePart[] | null
  /** The photo in which `userParts` lie; null when they come from elsewhere. */
  readonly scanPhoto: Picture | null
  /** The part whose place is shown; empty when it is all those of the page. */
  readonly selectedPartNumber: string
  readonly viewMode: InstructionsViewMode
  /** Nothing is to be seen but the page. */
  readonly isChromeHidden: boolean
  readonly progress: IdeaProgress | null
  /** The user has come to the last page, on this visit. */
  readonly isFinished: boolean
}

type InstructionsServices = PickServices<'api' | 'events' | 'ideaProgress'>

/** Pictures that are loaded ahead. */
const preloadedPageCount = 4

/** Leads through an idea page by page. */
export class InstructionsBloc extends LoadingHolder<InstructionsState> {
  readonly #ideaId: string
  readonly #loader: InstructionsLoader
  readonly instructionPagesRequested = this.createLoader({
    request: () => this.#loader.loadPages(this.state.idea),
    onSuccess: (loaded) => {
      this.emit({ status: 'success', ...loaded })
      this.analytics.shown(this.state)
      this.#preloadNextPages()
      void this.#cachePictures()
      void this.#loadProgress()
    },
    onStatus: (status) => this.emit(status === 'gone' ? { status, idea: null } : { status }),
  })
  readonly #loadParts = this.createLoader({
    request: (onStale) => this.#loader.loadParts(this.state.partsSource!, onStale),
    onSuccess: ({ userParts, scanPhoto }) => {
      this.emit({ partsStatus: 'success', userParts, scanPhoto })
      if (!scanPhoto && this.state.viewMode === 'singleScanMap')
        this.instructionsViewModeSet('instructionList')
      void this.#cachePictures()
    },
    onStatus: (status) => this.emit({ partsStatus: status === 'gone' ? 'error' : status }),
  })
  readonly #latestProgress = this.createLatestGuard()
  readonly #latestPictures = this.createLatestGuard()
  readonly #cachedPictureUrls = new Set<string>()

  constructor(
    private readonly services: InstructionsServices,
    readonly analytics: Pick<InstructionsAnalytics, keyof InstructionsAnalytics>,
    args: InstructionsArguments,
  ) {
    super(services.events, {
      status: 'initial',
      idea: args.idea ?? null,
      pages: [],
      currentPageIndex: 0,
      partsSource: args.partsSource ?? null,
      partsStatus: 'initial',
      userParts: (args.partsSource && args.userParts) ?? null,
      scanPhoto: null,
      selectedPartNumber: '',
      viewMode: 'instructionList',
      isChromeHidden: false,
      progress: null,
      isFinished: false,
    })
    this.#ideaId = args.ideaId
    this.#loader = new InstructionsLoader(services, args.ideaId)
    const { events } = services
    this.onClose(
      events.on('PartsChanged', ({ pile }) => {
        if (pile && this.state.partsSource === 'single') this.#resetParts()
        void this.userPartsRequested()
      }),
    )
    this.onClose(events.on('UserChanged', () => this.#userChanged()))
    this.onClose(() => void this.#reportLastPage())
  }

  instructionsStarted(): void {
    void this.instructionPagesRequested()
    void this.userPartsRequested()
  }

  /** What the user has of the idea's parts, and where it lies. */
  async userPartsRequested(): Promise<void> {
    if (this.state.partsSource) await this.#loadParts()
  }

  instructionPageSelected(page: number): void {
    const { pages, currentPageIndex, viewMode } = this.state
    if (!pages[page] || page === currentPageIndex) return
    const nextState = { ...this.state, currentPageIndex: page }
    const firstPart = partsOfPage(nextState).found[0]
    const isMap = viewMode === 'singleScanMap'
    this.emit({
      currentPageIndex: page,
      isFinished: this.state.isFinished || isAtEnd(nextState),
      selectedPartNumber: isMap && firstPart ? firstPart.partNumber : '',
      // Where nothing is to be looked for, the photo would hide the build.
      ...(isMap && !firstPart && { viewMode: 'instructionList' }),
    })
    void this.services.ideaProgress.pageTurned(this.#ideaId, page)
    this.analytics.pageTurned(this.state)
    this.#preloadNextPages()
    void this.#cachePictures()
  }

  /** Shows where a part lies in the user's photo; the second time it leads back to the page. */
  instructionPartSelected(partNumber: string): void {
    const isSelected = partNumber === this.state.selectedPartNumber
    this.emit({
      selectedPartNumber: isSelected ? '' : partNumber,
      viewMode: isSelected ? 'instructionList' : 'singleScanMap',
    })
  }

  instructionsViewModeSet(viewMode: InstructionsViewMode): void {
    this.emit({ viewMode, selectedPartNumber: '', isChromeHidden: false })
  }

  instructionsChromeToggled(): void {
    this.emit({ isChromeHidden: !this.state.isChromeHidden })
  }

  /** Takes a piece for a part of a page, or puts it back. One with another number takes the part's place. */
  async instructionPartToggled(
    partKey: string,
    piece: Pick<PilePart, 'partId' | 'partNum'>,
    add: boolean,
    pageIndex = this.state.currentPageIndex,
  ): Promise<void> {
    const location = { ideaId: this.#ideaId, pageIndex, partKey }
    await this.#updateProgress((ideaProgress) =>
      piece.partNum === partKey
        ? ideaProgress.togglePickedPart(location, piece.partId, add)
        : ideaProgress.toggleReplacedPart(location, piece.partId, piece.partNum, add),
    )
  }

  async instructionPartCleared(partKey: string): Promise<void> {
    const location = { ideaId: this.#ideaId, pageIndex: this.state.currentPageIndex, partKey }
    await this.#updateProgress((ideaProgress) => ideaProgress.clearPartOnPage(location))
  }

  /** To be called when the user leaves, even if only for a while: the app may be closed for good then. */
  async instructionProgressSyncRequested(): Promise<void> {
    // Before the pages are there nobody knows which one it is.
    if (this.state.status !== 'success') return
    await this.services.ideaProgress.sendInstructionProgress(this.#ideaId, this.state.currentPageIndex)
  }

  async #reportLastPage(): Promise<void> {
    const { status, currentPageIndex } = this.state
    if (status !== 'success') return
    await this.instructionProgressSyncRequested()
    this.services.events.send('InstructionPageChanged', { ideaId: this.#ideaId, page: currentPageIndex })
  }

  /** They are another pile's, or another user's. */
  #resetParts(): void {
    this.emit({ userParts: null, scanPhoto: null })
    if (this.state.viewMode === 'singleScanMap') this.instructionsViewModeSet('instructionList')
  }

  /** Whoever it is goes on at the page that is open, with parts and notes of their own. */
  #userChanged(): void {
    this.emit({ progress: null })
    this.#resetParts()
    void this.userPartsRequested()
    if (this.state.status === 'success') void this.#loadProgress()
    else void this.instructionPagesRequested()
  }

  /** The build can be gone on with to its end, wherever the user takes it. */
  async #cachePictures(): Promise<void> {
    const { pages, currentPageIndex, scanPhoto } = this.state
    const isNewest = this.#latestPictures()
    // Those before it are on their way already.
    const preloadedUntil = currentPageIndex + 1 + preloadedPageCount
    const parts = pages.flatMap((page) => page.parts)
    const pictures = [
      ...pages.slice(preloadedUntil),
      ...pages.slice(0, preloadedUntil),
      ...parts,
      ...parts.flatMap(({ otherColours = [] }) => otherColours),
      ...(scanPhoto ? [scanPhoto] : []),
    ]
    for (const { imageUrl } of pictures) {
      if (!isNewest() || isNetworkSlow()) return
      if (!imageUrl || this.#cachedPictureUrls.has(imageUrl)) continue
      try {
        await loadCachedFile(imageUrl, 'low')
        this.#cachedPictureUrls.add(imageUrl)
      } catch (error) {
        // Without a network the next page tries again; one that is missing keeps no other back.
        if (error instanceof TypeError) return
      }
    }
  }

  async #loadProgress(): Promise<void> {
    await this.#updateProgress((ideaProgress) =>
      ideaProgress.getOrCreateIdeaProgress(this.#ideaId, this.state.pages.length),
    )
    const { progress } = this.state
    const returnedPieceIds = progress && (await this.services.ideaProgress.findReturnedPieces(progress))
    if (returnedPieceIds?.size)
      await this.#updateProgress((ideaProgress) => ideaProgress.removePieces(this.#ideaId, returnedPieceIds))
  }

  /** A phone that can't keep what was picked opens the instructions all the same. */
  async #updateProgress(change: (ideaProgress: IdeaProgressService) => Promise<IdeaProgress>): Promise<void> {
    const isNewest = this.#latestProgress()
    try {
      const progress = await change(this.services.ideaProgress)
      if (isNewest()) this.emit({ progress })
    } catch (error) {
      console.warn('The building progress could not be saved:', error)
    }
  }

  #preloadNextPages(): void {
    const next = this.state.currentPageIndex + 1
    preloadImages(this.state.pages.slice(next, next + preloadedPageCount).map(({ imageUrl }) => imageUrl))
  }
}

/** So much of it is built that a photo is worth offering. */
export function isNearlyBuilt({ pages, currentPageIndex }: InstructionsState): boolean {
  return pages.length > 0 && (currentPageIndex + 1) / pages.length > 0.6
}

/** The last page shows the finished build. */
export function isAtEnd({ pages, currentPageIndex }: InstructionsState): boolean {
  return pages.length > 1 && currentPageIndex === pages.length - 1
}
