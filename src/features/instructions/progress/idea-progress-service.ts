import { ApiError, type OnStale, throwUnlessApiError } from '../../../core/api/api'
import type { PickedBrick } from '../../../core/models/parts-availability'
import type { PickServices } from '../../../core/services'
import type { Preference } from '../../../core/storage/preferences'
import { currentLanguage } from '../../../l10n'
import type { OfflineInstructions } from '../api'
import { CatchUpInstructionProgress, TakenParts, UpdatePomInstructionProgress } from '../operations.generated'
import {
  type IdeaProgress,
  type LastViewedPage,
  mergeProgress,
  pickedBricks,
  type PagePartProgress,
  type PartLocation,
  takenBrickIds,
  toggleEntry,
  type UserIdeasProgress,
  withPages,
  withoutBricks,
  withPart,
} from './records'
import { type BuildingStore, IndexedDbBuildingStore } from './store'

declare module '../../../core/services' {
  interface AppServices {
    readonly ideaProgress: IdeaProgressService
  }
}

type Services = PickServices<'api' | 'events' | 'preferences'> & {
  readonly auth: { readonly state: { readonly userId: string } }
}

/** Error codes after which a retry would fail too. */
const permanentErrorCodes: ReadonlySet<string | undefined> = new Set(['NOT_FOUND', 'BAD_USER_INPUT'])

/** Timeout for sending the last viewed pages. Short, because the instructions open only afterwards. */
const timeoutMs = 5_000

interface TurnedPage extends Omit<LastViewedPage, 'isSent'> {
  readonly userId: string
  readonly ideaId: string
}

/**
 * The page that was opened last, until `store` has saved it. Preferences are written immediately, while the
 * browser may abort a pending write to `store` when the app is closed.
 */
const turnedPagePreference: Preference<TurnedPage | null> = {
  key: 'turnedPage',
  fallback: null,
  accepts: (stored): stored is TurnedPage =>
    typeof stored === 'object' && stored !== null && 'ideaId' in stored,
}

/**
 * Stores the progress of each build on the phone, and sends the last viewed page to the server. If the server
 * is unreachable, the page is sent later.
 */
export class IdeaProgressService {
  /** Ids of bricks that were taken or put back recently. The server may not have saved these changes yet. */
  readonly #pendingBrickIds = new Set<string>()
  /**
   * Progress by user id that `store` hasn't saved yet. If the phone's storage is full, it stays here until
   * the app is closed.
   */
  readonly #unsavedProgress = new Map<string, UserIdeasProgress>()

  constructor(
    private readonly services: Services,
    private readonly store: BuildingStore = new IndexedDbBuildingStore(),
  ) {
    services.events.on('ConnectionRestored', () => void this.syncLastViewedPages())
    services.events.on(
      'PartsChanged',
      ({ isFromOtherDevice }) => isFromOtherDevice || this.#pendingBrickIds.clear(),
    )
    services.events.on('ProfilesMerged', ({ from, to }) => void this.#copyToUser(from, to))
  }

  /** Returns the page that the user has viewed last on this phone. */
  async lastViewedPage(ideaId: string): Promise<LastViewedPage | undefined> {
    return (await this.#readProgress(this.#userId)).leftPages[ideaId]
  }

  /**
   * Returns a progress with at least `pageCount` pages. The instructions may have become longer since it was
   * saved.
   */
  getOrCreateIdeaProgress(ideaId: string, pageCount: number): Promise<IdeaProgress> {
    return this.#updateIdea(ideaId, (progress = { ideaId, pages: [] }) => withPages(progress, pageCount))
  }

  togglePickedBrick(location: PartLocation, brickId: string, add: boolean): Promise<IdeaProgress> {
    return this.#toggleBrick(location, brickId, ({ picked, replaced }) => ({
      picked: toggleEntry(picked, brickId, (id) => id === brickId, add),
      replaced,
    }))
  }

  /** Records that the user has taken a different brick in place of a part, or has put it back. */
  toggleReplacementBrick(
    location: PartLocation,
    brickId: string,
    partNum: string,
    add: boolean,
  ): Promise<IdeaProgress> {
    return this.#toggleBrick(location, brickId, ({ picked, replaced }) => ({
      picked,
      replaced: toggleEntry(replaced, { id: brickId, partNum }, ({ id }) => id === brickId, add),
    }))
  }

  clearPartOnPage(location: PartLocation): Promise<IdeaProgress> {
    return this.#updatePart(location, () => undefined)
  }

  /**
   * Returns the bricks that were taken for an idea but have been put back into a pocket since, for example
   * because the user has taken the build apart. `onStale`: see `RequestOptions`.
   */
  async findReturnedBricks(
    progress: IdeaProgress,
    onStale: OnStale | null = null,
  ): Promise<ReadonlySet<string>> {
    const ids = takenBrickIds(progress).filter((id) => !this.#pendingBrickIds.has(id))
    if (!ids.length) return new Set()
    const response = await this.services.api.request(TakenParts, { ids }, { timeoutMs, onStale })
    const taken = new Set(response.taken_parts)
    // The user may have taken some of the bricks again during the request.
    return new Set(ids.filter((id) => !taken.has(id) && !this.#pendingBrickIds.has(id)))
  }

  /** Returns the bricks that were picked for an idea and are not back in their pockets. */
  async findPickedBricks(ideaId: string): Promise<readonly PickedBrick[]> {
    const progress = (await this.#readProgress(this.#userId)).ideas[ideaId]
    if (!progress) return []
    // Accepts a cached response, so that the idea's page needn't wait for an unreachable server.
    const returned = await this.findReturnedBricks(progress, () => {}).catch(throwUnlessApiError)
    return pickedBricks(returned ? withoutBricks(progress, returned) : progress)
  }

  removeBricks(ideaId: string, ids: ReadonlySet<string>): Promise<IdeaProgress> {
    return this.#updateIdea(ideaId, (progress = { ideaId, pages: [] }) => withoutBricks(progress, ids))
  }

  /** Called when the user opens a page. */
  async pageTurned(ideaId: string, page: number): Promise<void> {
    const turnedPage = { userId: this.#userId, ideaId, page, at: now() }
    this.services.preferences.set(turnedPagePreference, turnedPage)
    await this.#saveTurnedPage(turnedPage)
  }

  async #saveTurnedPage({ userId, ideaId, page, at }: TurnedPage): Promise<void> {
    const { preferences } = this.services
    await this.#updateLastViewedPage(userId, ideaId, (lastViewed) =>
      isNewer(lastViewed, at) ? lastViewed : { page, at, isSent: false },
    )
    if (preferences.get(turnedPagePreference)?.at === at) preferences.remove(turnedPagePreference)
  }

  /** Returns whether the server has saved the page. If not, it is sent again when the server is back. */
  async sendInstructionProgress(ideaId: string, pageNumber: number): Promise<boolean> {
    const userId = this.#userId
    const at = now()
    const isSent = await this.services.api
      .request(UpdatePomInstructionProgress, { id: ideaId, pageNumber }, { timeoutMs })
      .then((response) => response.update_pom_instruction_progress?.success ?? false)
      .catch(() => false)
    // If the user has turned the page during the request, the new page still has to be sent.
    await this.#updateLastViewedPage(userId, ideaId, (lastViewed) =>
      isNewer(lastViewed, at) ? lastViewed : { page: pageNumber, at, isSent },
    )
    return isSent
  }

  /** Sends the pages that the user has viewed while the server was unreachable. Never rejects. */
  async syncLastViewedPages(): Promise<void> {
    const userId = this.#userId
    const turnedPage = this.services.preferences.get(turnedPagePreference)
    if (turnedPage) await this.#saveTurnedPage(turnedPage)
    const { leftPages } = await this.#readProgress(userId)
    for (const [ideaId, lastViewed] of Object.entries(leftPages)) {
      if (lastViewed.isSent) continue
      const variables = { id: ideaId, pageNumber: lastViewed.page, leftAt: lastViewed.at, sentAt: now() }
      try {
        await this.services.api.request(CatchUpInstructionProgress, variables, { timeoutMs })
      } catch (error) {
        if (!(error instanceof ApiError) || error.kind !== 'refused') return
        // If the idea or page no longer exists, retrying is pointless, so the page is marked as sent.
        if (!permanentErrorCodes.has(error.code)) continue
      }
      await this.#updateLastViewedPage(userId, ideaId, (newest) =>
        newest?.at === lastViewed.at ? { ...lastViewed, isSent: true } : newest,
      )
    }
  }

  /** Returns the instructions that the user can follow offline, the newest first. */
  async cachedInstructions(): Promise<readonly OfflineInstructions[]> {
    const allInstructions = await this.store.readInstructions(this.#userId).catch(() => [])
    return allInstructions.filter(({ language }) => language === currentLanguage())
  }

  /** Returns the cached instructions that the user hasn't followed to the last page. */
  async unfinishedInstructions(): Promise<readonly OfflineInstructions[]> {
    const allInstructions = await this.cachedInstructions()
    const lastViewed = await Promise.all(allInstructions.map(({ idea }) => this.lastViewedPage(idea.id)))
    return allInstructions.filter(({ pages }, index) => (lastViewed[index]?.page ?? 0) < pages.length - 1)
  }

  async cacheInstructions(instructions: Omit<OfflineInstructions, 'language'>): Promise<void> {
    await this.store
      .saveInstructions(this.#userId, { ...instructions, language: currentLanguage() })
      .catch((error: unknown) => console.warn('The instructions could not be cached on this phone:', error))
  }

  /** Called when a user's profile is merged into another one. */
  async #copyToUser(from: string, to: string): Promise<void> {
    try {
      const oldProgress = await this.#readProgress(from)
      await this.#updateProgress(to, (stored) => mergeProgress(stored, oldProgress, to))
      const allInstructions = await this.store.readInstructions(from)
      for (const instructions of allInstructions.toReversed())
        await this.store.saveInstructions(to, instructions)
    } catch (error) {
      console.warn('The instructions could not be copied to the new user:', error)
    }
  }

  get #userId(): string {
    return this.services.auth.state.userId
  }

  async #toggleBrick(
    location: PartLocation,
    brickId: string,
    change: (part: PagePartProgress) => PagePartProgress,
  ): Promise<IdeaProgress> {
    this.#pendingBrickIds.add(brickId)
    // A brick can be used only once, so it is removed from all other parts and builds.
    const withoutBrick = (idea: IdeaProgress) => withoutBricks(idea, new Set([brickId]), location)
    await this.#updateProgress(this.#userId, (stored) => {
      const ideas = Object.entries(stored.ideas).map(([id, idea]) => [id, withoutBrick(idea)])
      return { ...stored, ideas: Object.fromEntries(ideas) }
    })
    return this.#updatePart(location, change)
  }

  #updatePart(
    { ideaId, pageIndex, partKey }: PartLocation,
    change: (part: PagePartProgress) => PagePartProgress | undefined,
  ): Promise<IdeaProgress> {
    return this.#updateIdea(ideaId, (progress) => {
      if (!progress) throw new Error(`No progress is stored for idea ${ideaId}`)
      return withPart(progress, pageIndex, partKey, change)
    })
  }

  async #updateIdea(
    ideaId: string,
    change: (progress: IdeaProgress | undefined) => IdeaProgress,
  ): Promise<IdeaProgress> {
    let updated!: IdeaProgress
    await this.#updateProgress(this.#userId, (stored) => {
      updated = change(stored.ideas[ideaId])
      return { ...stored, ideas: { ...stored.ideas, [ideaId]: updated } }
    })
    return updated
  }

  async #updateLastViewedPage(
    userId: string,
    ideaId: string,
    change: (lastViewed: LastViewedPage | undefined) => LastViewedPage | undefined,
  ): Promise<void> {
    await this.#updateProgress(userId, (stored) => {
      const lastViewed = change(stored.leftPages[ideaId])
      return lastViewed ? { ...stored, leftPages: { ...stored.leftPages, [ideaId]: lastViewed } } : stored
    })
  }

  async #readProgress(userId: string): Promise<UserIdeasProgress> {
    const stored = await this.store.readProgress(userId).catch(() => undefined)
    return mergeProgress(stored, this.#unsavedProgress.get(userId), userId)
  }

  /** Only throws if `change` does. If the phone can't store the progress, it is kept in memory. */
  async #updateProgress(
    userId: string,
    change: (stored: UserIdeasProgress) => UserIdeasProgress,
  ): Promise<void> {
    let isRead = false
    let changed: UserIdeasProgress | undefined
    const changeLatest = (stored?: UserIdeasProgress) => {
      isRead = true
      changed = change(mergeProgress(stored, this.#unsavedProgress.get(userId), userId))
      this.#unsavedProgress.set(userId, changed)
      return changed
    }
    try {
      await this.store.updateProgress(userId, changeLatest)
      if (this.#unsavedProgress.get(userId) === changed) this.#unsavedProgress.delete(userId)
    } catch (error) {
      if (!isRead) changeLatest()
      if (!changed) throw error
      console.warn('The building progress could not be saved on this phone:', error)
    }
  }
}

const now = () => new Date().toISOString()

/** A time in the future doesn't count: the phone's clock was ahead then, and has been set back since. */
function isNewer(lastViewed: LastViewedPage | undefined, at: string): lastViewed is LastViewedPage {
  return lastViewed !== undefined && lastViewed.at > at && lastViewed.at <= now()
}
