import { ApiError } from '../../../core/api/api'
import type { PickServices } from '../../../core/services'
import type { Preference } from '../../../core/storage/preferences'
import { currentLanguage } from '../../../l10n'
import type { OfflineInstructions } from '../api'
import { CatchUpInstructionProgress, TakenParts, UpdatePomInstructionProgress } from '../operations.generated'
import {
  type IdeaProgress,
  type LastViewedPage,
  type PagePartProgress,
  type PartLocation,
  takenPieceIds,
  toggleEntry,
  type UserIdeasProgress,
  withPages,
  withoutPieces,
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

/** The codes of refusals that would come again. */
const permanentErrorCodes: ReadonlySet<string | undefined> = new Set(['NOT_FOUND', 'BAD_USER_INPUT'])

/** Nobody waits longer than this for what the server has to learn. */
const timeoutMs = 5_000

interface Turned extends Omit<LastViewedPage, 'isSent'> {
  readonly userId: string
  readonly ideaId: string
}

/** Saved synchronously, because a browser may abort a pending write to `store` when the page is closed. */
const turnedPreference: Preference<Turned | null> = {
  key: 'turnedPage',
  fallback: null,
  accepts: (stored): stored is Turned => typeof stored === 'object' && stored !== null && 'ideaId' in stored,
}

/**
 * How far each idea is built, kept on the phone with every step. The server learns the page on which the user leaves;
 * when it is away, it learns it later.
 */
export class IdeaProgressService {
  /** Pieces that were just taken or put back. The server may not know it yet. */
  readonly #pendingPieceIds = new Set<string>()

  constructor(
    private readonly services: Services,
    private readonly store: BuildingStore = new IndexedDbBuildingStore(),
  ) {
    services.events.on('ConnectionRestored', () => void this.syncLastViewedPages())
    services.events.on('PartsChanged', ({ isElsewhere }) => isElsewhere || this.#pendingPieceIds.clear())
    services.events.on('ProfilesMerged', ({ from, to }) => void this.#takeOver(from, to))
  }

  /** The page on which the user was last, as far as this phone knows. */
  async lastViewedPage(ideaId: string): Promise<LastViewedPage | undefined> {
    const stored = await this.store.readProgress(this.#userId).catch(() => undefined)
    return stored?.leftPages[ideaId]
  }

  /** With at least as many pages as the instructions have now. */
  getOrCreateIdeaProgress(ideaId: string, pageCount: number): Promise<IdeaProgress> {
    return this.#changeIdea(ideaId, (progress = { ideaId, pages: [] }) => withPages(progress, pageCount))
  }

  togglePickedPart(location: PartLocation, pieceId: string, add: boolean): Promise<IdeaProgress> {
    return this.#togglePiece(location, pieceId, ({ picked, replaced }) => ({
      picked: toggleEntry(picked, pieceId, (id) => id === pieceId, add),
      replaced,
    }))
  }

  /** A piece with another number takes the part's place. */
  toggleReplacedPart(
    location: PartLocation,
    pieceId: string,
    partNum: string,
    add: boolean,
  ): Promise<IdeaProgress> {
    return this.#togglePiece(location, pieceId, ({ picked, replaced }) => ({
      picked,
      replaced: toggleEntry(replaced, { id: pieceId, partNum }, ({ id }) => id === pieceId, add),
    }))
  }

  clearPartOnPage(location: PartLocation): Promise<IdeaProgress> {
    return this.#changePart(location, () => undefined)
  }

  /** Of the pieces that were taken for an idea, those that are no longer out of a pocket: it may have been taken apart. */
  async findReturnedPieces(progress: IdeaProgress): Promise<ReadonlySet<string>> {
    const ids = takenPieceIds(progress).filter((id) => !this.#pendingPieceIds.has(id))
    if (!ids.length) return new Set()
    const answer = await this.services.api.request(TakenParts, { ids }).catch(() => undefined)
    const taken = new Set(answer?.taken_parts ?? ids)
    return new Set(ids.filter((id) => !taken.has(id)))
  }

  removePieces(ideaId: string, ids: ReadonlySet<string>): Promise<IdeaProgress> {
    return this.#changeIdea(ideaId, (progress = { ideaId, pages: [] }) => withoutPieces(progress, ids))
  }

  /** The user looks at this page now. */
  async pageTurned(ideaId: string, page: number): Promise<void> {
    const turned = { userId: this.#userId, ideaId, page, at: now() }
    this.services.preferences.set(turnedPreference, turned)
    await this.#keepTurned(turned)
  }

  async #keepTurned({ userId, ideaId, page, at }: Turned): Promise<void> {
    const { preferences } = this.services
    await this.#updateLastViewedPage(userId, ideaId, (left) =>
      left && left.at > at ? left : { page, at, isSent: false },
    )
    if (preferences.get(turnedPreference)?.at === at) preferences.remove(turnedPreference)
  }

  /** Gives whether the server has learnt it; otherwise it will as soon as it is back. */
  async sendInstructionProgress(ideaId: string, pageNumber: number): Promise<boolean> {
    const userId = this.#userId
    const at = now()
    const isSent = await this.services.api
      .request(UpdatePomInstructionProgress, { id: ideaId, pageNumber }, { timeoutMs })
      .then((answer) => answer.update_pom_instruction_progress?.success ?? false)
      .catch(() => false)
    // Pages that were turned while it was on its way are still to be told.
    await this.#updateLastViewedPage(userId, ideaId, (left) =>
      left && left.at > at ? left : { page: pageNumber, at, isSent },
    )
    return isSent
  }

  /** Tells the server where the user left while it was away. It never fails its caller. */
  async syncLastViewedPages(): Promise<void> {
    const userId = this.#userId
    const turned = this.services.preferences.get(turnedPreference)
    if (turned) await this.#keepTurned(turned)
    const stored = await this.store.readProgress(userId).catch(() => undefined)
    for (const [ideaId, left] of Object.entries(stored?.leftPages ?? {})) {
      if (left.isSent) continue
      const variables = { id: ideaId, pageNumber: left.page, leftAt: left.at }
      try {
        await this.services.api.request(CatchUpInstructionProgress, variables, { timeoutMs })
      } catch (error) {
        if (!(error instanceof ApiError) || error.kind !== 'refused') return
        // Of an idea or a page that is no more there is nothing to be learnt later either.
        if (!permanentErrorCodes.has(error.code)) continue
      }
      await this.#updateLastViewedPage(userId, ideaId, (newest) =>
        newest?.at === left.at ? { ...left, isSent: true } : newest,
      )
    }
  }

  /** What can be built without the server, the newest first. */
  async cachedInstructions(): Promise<readonly OfflineInstructions[]> {
    const builds = await this.store.readInstructions(this.#userId).catch(() => [])
    return builds.filter(({ language }) => language === currentLanguage())
  }

  /** Of these, what was not left on its last page. */
  async unfinishedInstructions(): Promise<readonly OfflineInstructions[]> {
    const builds = await this.cachedInstructions()
    const left = await Promise.all(builds.map(({ idea }) => this.lastViewedPage(idea.id)))
    return builds.filter(({ pages }, index) => (left[index]?.page ?? 0) < pages.length - 1)
  }

  async cacheInstructions(build: Omit<OfflineInstructions, 'language'>): Promise<void> {
    await this.store
      .saveInstructions(this.#userId, { ...build, language: currentLanguage() })
      .catch((error: unknown) => console.warn('The instructions could not be kept on this phone:', error))
  }

  /** What has been built as one user goes on as another. */
  async #takeOver(from: string, to: string): Promise<void> {
    try {
      const [old, builds] = await Promise.all([
        this.store.readProgress(from),
        this.store.readInstructions(from),
      ])
      if (old)
        await this.#change(to, (stored) => ({
          ...stored,
          ideas: { ...stored.ideas, ...old.ideas },
          leftPages: { ...stored.leftPages, ...old.leftPages },
        }))
      for (const build of builds.toReversed()) await this.store.saveInstructions(to, build)
    } catch (error) {
      console.warn('The steps could not be taken over on this phone:', error)
    }
  }

  get #userId(): string {
    return this.services.auth.state.userId
  }

  async #togglePiece(
    location: PartLocation,
    pieceId: string,
    change: (part: PagePartProgress) => PagePartProgress,
  ): Promise<IdeaProgress> {
    this.#pendingPieceIds.add(pieceId)
    // It lies in one place: whatever else it was taken for has it no more.
    const without = (idea: IdeaProgress) => withoutPieces(idea, new Set([pieceId]), location)
    await this.#change(this.#userId, (stored) => {
      const ideas = Object.entries(stored.ideas).map(([id, idea]) => [id, without(idea)])
      return { ...stored, ideas: Object.fromEntries(ideas) }
    })
    return this.#changePart(location, change)
  }

  #changePart(
    { ideaId, pageIndex, partKey }: PartLocation,
    change: (part: PagePartProgress) => PagePartProgress | undefined,
  ): Promise<IdeaProgress> {
    return this.#changeIdea(ideaId, (progress) => {
      if (!progress) throw new Error(`Nothing is known yet of building ${ideaId}`)
      return withPart(progress, pageIndex, partKey, change)
    })
  }

  async #changeIdea(
    ideaId: string,
    change: (progress: IdeaProgress | undefined) => IdeaProgress,
  ): Promise<IdeaProgress> {
    let changed!: IdeaProgress
    await this.#change(this.#userId, (stored) => {
      changed = change(stored.ideas[ideaId])
      return { ...stored, ideas: { ...stored.ideas, [ideaId]: changed } }
    })
    return changed
  }

  /** A phone that can't keep it still tells the server. */
  async #updateLastViewedPage(
    userId: string,
    ideaId: string,
    change: (left: LastViewedPage | undefined) => LastViewedPage | undefined,
  ): Promise<void> {
    const write = this.#change(userId, (stored) => {
      const left = change(stored.leftPages[ideaId])
      return left ? { ...stored, leftPages: { ...stored.leftPages, [ideaId]: left } } : stored
    })
    await write.catch((error: unknown) => console.warn('The page could not be kept on this phone:', error))
  }

  #change(userId: string, change: (stored: UserIdeasProgress) => UserIdeasProgress): Promise<void> {
    return this.store.updateProgress(userId, (stored) =>
      change(stored ?? { userId, ideas: {}, leftPages: {} }),
    )
  }
}

const now = () => new Date().toISOString()
