import { ApiError, type OnStale } from '../../core/api/api'
import type { IdeaSummary } from '../../core/models/idea'
import type { Picture } from '../../core/models/image'
import type { PilePart } from '../../core/models/pile-part'
import type { ScanMode } from '../../core/models/scan-mode'
import type { PickServices } from '../../core/services'
import { wait } from '../../core/wait'
import { fetchIdea, fetchUserPartsForIdea } from '../ideas'
import { fetchScanPhoto } from '../parts-source'
import { type OfflineInstructions, fetchInstructions } from './api'

/** In milliseconds. */
const offlineFallbackDelayMs = 3000

type Pages = Pick<OfflineInstructions, 'idea' | 'pages'>

interface Parts {
  readonly userParts: readonly PilePart[]
  /** The photo in which they lie, if there is one. */
  readonly scanPhoto: Picture | null
}

/** Brings all that it takes to build an idea. While the server is away, what was opened lately can be gone on with. */
export class InstructionsLoader {
  constructor(
    private readonly services: PickServices<'api' | 'ideaProgress'>,
    private readonly ideaId: string,
  ) {}

  /** The pages, and the one on which the user left. */
  async loadPages(initialIdea: IdeaSummary | null): Promise<Pages & { readonly currentPageIndex: number }> {
    const { ideaProgress } = this.services
    const fetched = this.#fetchPages(initialIdea)
    // Nobody waits for what lies at hand.
    const cached = wait(offlineFallbackDelayMs).then(() => this.#findCached())
    const { idea, pages, currentPage } = await Promise.race([
      fetched,
      cached.then((instructions) => instructions ?? fetched),
    ])
    void ideaProgress.cacheInstructions({ idea, pages })
    const lastViewed = await ideaProgress.lastViewedPage(this.ideaId)
    const page =
      currentPage === undefined || lastViewed?.isSent === false ? (lastViewed?.page ?? 0) : currentPage
    return { idea, pages, currentPageIndex: Math.min(page, pages.length - 1) }
  }

  /** What the user has of the idea's parts, and the photo in which it lies. */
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
      // The server names the newest page only when it knows where the user left without it.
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

  /** Throws the error again when it is another than that the server is away, and when nothing is kept. */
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
