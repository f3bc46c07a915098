import type { AnalyticsSource } from '../../core/analytics/source'
import { LoadingHolder } from '../../core/loading-holder'
import type { IdeaSummary } from '../../core/models/idea'
import type { Picture } from '../../core/models/image'
import type { LoadStatus } from '../../core/models/load-status'
import type { Brick } from '../../core/models/brick'
import type { ScanMode } from '../../core/models/scan-mode'
import type { PickServices } from '../../core/services'
import { loadImageFile, preloadImages } from '../../core/storage/image-cache'
import { isNetworkSlow } from '../../platform/connection'
import type { InstructionPage } from './api'
import { InstructionsLoader } from './instructions-loader'
import type { InstructionsAnalytics } from './instructions-analytics'
import { partsOfPage } from './page-parts'
import type { IdeaProgressService } from './progress/idea-progress-service'
import type { IdeaProgress } from './progress/records'

declare module '../../core/events' {
  interface AppEvents {
    /** Sent when the user leaves the instructions of an idea. */
    InstructionPageChanged: { ideaId: string }
  }
}

export interface InstructionsArguments {
  ideaId: string
  source: AnalyticsSource
  /** Source of the user's bricks. If omitted, no part is marked as found or missing. */
  partsSource?: ScanMode
  /** Data from the previous page. If omitted, the idea is fetched. */
  idea?: IdeaSummary
  /** The user's bricks from `partsSource` that the idea needs. */
  userParts?: readonly Brick[]
}

/** What is visible: one page, an overview of all pages, or the parts of the page in the photo of the pile. */
type InstructionsViewMode = 'instructionList' | 'instructionGrid' | 'singleScanMap'

export interface InstructionsState {
  readonly status: LoadStatus
  readonly idea: IdeaSummary | null
  readonly pages: readonly InstructionPage[]
  /** Counted from 0. */
  readonly currentPageIndex: number
  readonly partsSource: ScanMode | null
  /** Loading status of `userParts`. */
  readonly partsStatus: LoadStatus
  /** The user's bricks that the idea needs; null until they have loaded. */
  readonly userParts: readonly Brick[] | null
  /** Photo that shows `userParts`; null if they don't come from a scan. */
  readonly scanPhoto: Picture | null
  /** Part that is highlighted in the photo; empty to highlight all parts of the page. */
  readonly selectedPartNumber: string
  readonly viewMode: InstructionsViewMode
  /** Whether the bars are hidden, so that only the page is visible. */
  readonly isChromeHidden: boolean
  readonly progress: IdeaProgress | null
  /** Whether the user has reached the last page since opening the instructions. */
  readonly isFinished: boolean
}

type InstructionsServices = PickServices<'api' | 'events' | 'ideaProgress'>

/** How long a page must be open before it is saved on the server. */
const reportDelayMs = 2000

/** Number of next pages whose images are preloaded. */
const preloadedPageCount = 4

/** State of an idea's instructions, which the user follows page by page. */
export class InstructionsBloc extends LoadingHolder<InstructionsState> {
  readonly #ideaId: string
  readonly #loader: InstructionsLoader
  readonly instructionPagesRequested = this.createLoader({
    request: () => this.#loader.loadPages(this.state.idea),
    onSuccess: ({ isReported, ...loaded }) => {
      this.emit({ status: 'success', ...loaded })
      this.#pageReport = isReported ? Promise.resolve() : null
      this.#reportPageSoon()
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
  /** Removes bricks from the progress that the user has put back into a pocket since. */
  readonly #removeReturnedBricks = this.createLoader({
    request: async () => {
      const { progress } = this.state
      return progress && this.services.ideaProgress.findReturnedBricks(progress)
    },
    onSuccess: (ids) => {
      if (ids?.size) void this.#updateProgress((ideaProgress) => ideaProgress.removeBricks(this.#ideaId, ids))
    },
    // Neither loading nor an error is shown, because the instructions also work with an outdated progress.
    onStatus: () => {},
  })
  readonly #latestProgress = this.createLatestGuard()
  readonly #latestPictures = this.createLatestGuard()
  readonly #cachedPictureUrls = new Set<string>()
  /**
   * Request that sends the open page to the server; null if it wasn't sent yet. If the request fails,
   * `ideaProgress` repeats it.
   */
  #pageReport: Promise<unknown> | null = null
  #reportTimer: ReturnType<typeof setTimeout> | undefined

  constructor(
    private readonly services: InstructionsServices,
    // `Pick` leaves out the private members, so that tests can pass a mock.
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
      events.on('PartsChanged', ({ pile, isFromOtherDevice }) => {
        if (pile && this.state.partsSource === 'single') this.#resetParts()
        void this.userPartsRequested()
        // Bricks that the user puts back on this phone are removed immediately.
        if (isFromOtherDevice) void this.#removeReturnedBricks()
      }),
    )
    this.onClose(events.on('UserChanged', () => this.#userChanged()))
    this.onClose(() => void this.#reportLastPage())
    this.onClose(() => clearTimeout(this.#reportTimer))
  }

  instructionsStarted(): void {
    void this.instructionPagesRequested()
    void this.userPartsRequested()
  }

  /** Loads the user's bricks for the idea, and the photo that shows them. */
  async userPartsRequested(): Promise<void> {
    if (this.state.partsSource) await this.#loadParts()
  }

  instructionPageSelected(page: number): void {
    const { pages, currentPageIndex, viewMode } = this.state
    if (!pages[page] || page === currentPageIndex) return
    const nextState = { ...this.state, currentPageIndex: page }
    const firstPart = partsOfPage(nextState).found[0]
    const isMap = viewMode === 'singleScanMap'
    this.#pageReport = null
    this.emit({
      currentPageIndex: page,
      isFinished: this.state.isFinished || isAtEnd(nextState),
      selectedPartNumber: isMap && firstPart ? firstPart.partNumber : '',
      // If the user has none of the page's parts, the photo has nothing to show, so the page itself appears.
      ...(isMap && !firstPart && { viewMode: 'instructionList' }),
    })
    void this.services.ideaProgress.pageTurned(this.#ideaId, page)
    this.#reportPageSoon()
    this.analytics.pageTurned(this.state)
    this.#preloadNextPages()
    void this.#cachePictures()
  }

  /** Shows where a part is in the user's photo. Selecting the part again returns to the page. */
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

  /**
   * Records that the user has taken a brick for a part of the page, or put it back. A brick with another part
   * number is a replacement.
   */
  async instructionBrickToggled(
    partKey: string,
    brick: Pick<Brick, 'partId' | 'partNum'>,
    add: boolean,
    pageIndex = this.state.currentPageIndex,
  ): Promise<void> {
    const location = { ideaId: this.#ideaId, pageIndex, partKey }
    await this.#updateProgress((ideaProgress) =>
      brick.partNum === partKey
        ? ideaProgress.togglePickedBrick(location, brick.partId, add)
        : ideaProgress.toggleReplacementBrick(location, brick.partId, brick.partNum, add),
    )
  }

  async instructionPartCleared(partKey: string): Promise<void> {
    const location = { ideaId: this.#ideaId, pageIndex: this.state.currentPageIndex, partKey }
    await this.#updateProgress((ideaProgress) => ideaProgress.clearPartOnPage(location))
  }

  /**
   * Saves on the server which page is open. Called soon after a page was opened, and when the user closes the
   * instructions or leaves the app, which may then be closed for good. Each page is sent only once, because
   * the user may have continued on another phone since.
   */
  async instructionProgressSyncRequested(): Promise<void> {
    // Until the pages have loaded, the last viewed page is unknown.
    const { status, currentPageIndex } = this.state
    if (status !== 'success') return
    this.#pageReport ??= this.services.ideaProgress.sendInstructionProgress(this.#ideaId, currentPageIndex)
    await this.#pageReport
  }

  /**
   * Saves the open page on the server after a moment, not only when the user leaves it. They may have
   * reached another page on another phone by then, which this page would replace.
   */
  #reportPageSoon(): void {
    clearTimeout(this.#reportTimer)
    this.#reportTimer = setTimeout(() => void this.instructionProgressSyncRequested(), reportDelayMs)
  }

  async #reportLastPage(): Promise<void> {
    if (this.state.status !== 'success') return
    await this.instructionProgressSyncRequested()
    this.services.events.send('InstructionPageChanged', { ideaId: this.#ideaId })
  }

  /** Called after a new scan or a change of user, when `userParts` and `scanPhoto` are outdated. */
  #resetParts(): void {
    this.emit({ userParts: null, scanPhoto: null })
    if (this.state.viewMode === 'singleScanMap') this.instructionsViewModeSet('instructionList')
  }

  /**
   * Called after a change of user. The new user continues on the open page, with their own bricks and
   * progress.
   */
  #userChanged(): void {
    this.#pageReport = null
    this.emit({ progress: null })
    this.#resetParts()
    void this.userPartsRequested()
    if (this.state.status === 'success') void this.#loadProgress()
    else void this.instructionPagesRequested()
  }

  /** Caches the images of all pages, so that the user can finish the build offline. */
  async #cachePictures(): Promise<void> {
    const { pages, currentPageIndex, scanPhoto } = this.state
    const isLatest = this.#latestPictures()
    // `#preloadNextPages` is already loading the images of the next pages, so this starts with the pages
    // after them.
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
      if (!isLatest() || isNetworkSlow()) return
      if (!imageUrl || this.#cachedPictureUrls.has(imageUrl)) continue
      try {
        await loadImageFile(imageUrl, 'low')
        this.#cachedPictureUrls.add(imageUrl)
      } catch (error) {
        // A `TypeError` means that the phone is offline, so caching stops until the next page is opened.
        // After other errors, such as a missing image, it continues with the next image.
        if (error instanceof TypeError) return
      }
    }
  }

  async #loadProgress(): Promise<void> {
    await this.#updateProgress((ideaProgress) =>
      ideaProgress.getOrCreateIdeaProgress(this.#ideaId, this.state.pages.length),
    )
    await this.#removeReturnedBricks()
  }

  /** Errors are only logged, because the instructions also work without saved progress. */
  async #updateProgress(change: (ideaProgress: IdeaProgressService) => Promise<IdeaProgress>): Promise<void> {
    const isLatest = this.#latestProgress()
    try {
      const progress = await change(this.services.ideaProgress)
      if (isLatest()) this.emit({ progress })
    } catch (error) {
      console.warn('The building progress could not be saved:', error)
    }
  }

  #preloadNextPages(): void {
    const next = this.state.currentPageIndex + 1
    preloadImages(this.state.pages.slice(next, next + preloadedPageCount).map(({ imageUrl }) => imageUrl))
  }
}

/** Whether so much is built that the app suggests taking a photo. */
export function isNearlyBuilt({ pages, currentPageIndex }: InstructionsState): boolean {
  return pages.length > 0 && (currentPageIndex + 1) / pages.length > 0.6
}

/** Whether the last page is open, which shows the finished build. */
export function isAtEnd({ pages, currentPageIndex }: InstructionsState): boolean {
  return pages.length > 1 && currentPageIndex === pages.length - 1
}
