import { ApiError, type OnStale } from '../../core/api/api'
import type { IdeaSummary } from '../../core/models/idea'
import type { Picture } from '../../core/models/image'
import type { Brick } from '../../core/models/brick'
import type { ScanMode } from '../../core/models/scan-mode'
import type { PickServices } from '../../core/services'
import { wait } from '../../core/wait'
import { fetchIdea, fetchUserPartsForIdea } from '../ideas'
import { fetchScanPhoto } from '../parts-source'
import { type OfflineInstructions, fetchInstructions } from './api'

/** Time to wait for the server before cached instructions are used. */
const offlineFallbackDelayMs = 3000

type Pages = Pick<OfflineInstructions, 'idea' | 'pages'>

interface LoadedPages extends Pages {
  readonly currentPageIndex: number
  /** Whether the current page was already sent to the server, or will be sent once it is reachable. */
  readonly isReported: boolean
}

interface Parts {
  readonly userParts: readonly Brick[]
  /** Photo that shows the bricks; null if they don't come from a scan. */
  readonly scanPhoto: Picture | null
}

/**
 * Loads the instructions of an idea and the user's bricks for it. Uses cached instructions while the server
 * is unreachable.
 */
export class InstructionsLoader {
  constructor(
    private readonly services: PickServices<'api' | 'ideaProgress'>,
    private readonly ideaId: string,
  ) {}

  /** Returns the pages and the index of the last viewed one. */
  async loadPages(initialIdea: IdeaSummary | null): Promise<LoadedPages> {
    const { ideaProgress } = this.services
    const fetched = this.#fetchPages(initialIdea)
    // If the server is slow, the user continues with cached instructions.
    const cached = wait(offlineFallbackDelayMs).then(() => this.#findCached())
    const { idea, pages, currentPage } = await Promise.race([
      fetched,
      cached.then((instructions) => instructions ?? fetched),
    ])
    // Also caches instructions that came from the cache. This makes them the newest ones, which are removed
    // last.
    void ideaProgress.cacheInstructions({ idea, pages })
    const lastViewed = await ideaProgress.lastViewedPage(this.ideaId)
    // Continues at the page number saved on this phone if the server is unreachable or hasn't received that
    // number yet.
    const page =
      currentPage === undefined || lastViewed?.isSent === false ? (lastViewed?.page ?? 0) : currentPage
    const isReported = currentPage === undefined && lastViewed !== undefined
    return { idea, pages, currentPageIndex: Math.min(page, pages.length - 1), isReported }
  }

  /** Returns the user's bricks for the idea, and the photo that shows them. */
  async loadParts(partsSource: ScanMode, onStale: OnStale): Promise<Parts> {
    const { api } = this.services
    const [userParts, scanPhoto] = await Promise.all([
      fetchUserPartsForIdea(api, this.ideaId, partsSource, onStale),
      partsSource === 'single' ? fetchScanPhoto(api, onStale) : null,
    ])
    return { userParts, scanPhoto }
  }

  async #fetchPages(initialIdea: IdeaSummary | null): Promise<Pages & { readonly currentPage?: number }> {
    const { api, ideaProgress } = this.services
    try {
      // Pages that were viewed offline must reach the server first, or it returns an outdated `currentPage`.
      await ideaProgress.syncLastViewedPages()
      const [idea, instructions] = await Promise.all([
        initialIdea ?? fetchIdea(api, this.ideaId),
        fetchInstructions(api, this.ideaId),
      ])
      return { idea, ...instructions }
    } catch (error) {
      return this.#cachedOrThrow(error)
    }
  }

  /**
   * Returns cached instructions if the server is unreachable. Otherwise, or if there are none, rethrows the
   * error.
   */
  async #cachedOrThrow(error: unknown): Promise<OfflineInstructions> {
    const isUnreachable = error instanceof ApiError && error.kind !== 'refused'
    const cached = isUnreachable && (await this.#findCached())
    if (!cached) throw error
    return cached
  }

  async #findCached(): Promise<(OfflineInstructions & { readonly currentPage?: undefined }) | undefined> {
    const allInstructions = await this.services.ideaProgress.cachedInstructions()
    return allInstructions.find(({ idea }) => idea.id === this.ideaId)
  }
}
