import { failedStatus, throwUnlessApiError, type WhenOld } from '../../../core/api/api'
import { inOrder } from '../../../core/in-order'
import type { IdeaItem, IdeaSummary } from '../../../core/models/idea'
import type { LoadStatus } from '../../../core/models/load-status'
import type { UserCraft } from '../../../core/models/user-craft'
import type { PageArguments } from '../../../core/navigation/route'
import type { PagedListBloc } from '../../../core/paging'
import type { Use } from '../../../core/services'
import { StateHolder } from '../../../core/state-holder'
import { wait } from '../../../core/wait'
import { webAddress } from '../../../core/settings/app-config'
import { listPosts } from '../../community'
import type { SharedLink } from '../../share'
import { sharedIdea } from '../shared-idea'
import { countInstructionPages, fetchIdea, fetchIdeaPhotos, saveSetCount } from './api'
import { IdeaAnalytics } from './idea-analytics'
import { IdeaPartsBloc } from './parts/idea-parts-bloc'

interface IdeaPageState {
  readonly status: LoadStatus
  /** Until it is loaded: what the list knew that led here. */
  readonly idea: IdeaSummary | null
  /** The server has not said yet whether it is still so: nothing may be changed that builds on it. */
  readonly isOld: boolean
  /** 0: it has no instructions. */
  readonly instructionPages: number
}

interface FoundIdea {
  readonly idea: IdeaSummary
  readonly isOld: boolean
}

export type IdeaPageServices = Use<
  'api' | 'events' | 'analytics' | 'config' | 'sounds' | 'userParts' | 'savedIdeas' | 'abuseReports'
>

/** What the page loads of the photos; the rest is on a page of its own. */
export const photosAhead = 14
export const mostSets = 100
/** Milliseconds without a tap until the number of sets is saved. */
const quiet = 500

/** The page of one idea. Its parts and its photos are loaded beside it, and fail by themselves. */
export class IdeaPageBloc extends StateHolder<IdeaPageState> {
  readonly parts: IdeaPartsBloc
  readonly photos: PagedListBloc<UserCraft>
  readonly report: IdeaAnalytics
  readonly #id: string
  readonly #showsPhotos: boolean
  readonly #newestLoad = this.newest()
  /** What the server has. The screen is ahead of it while a tap is being saved. */
  #savedSetCount = 0
  readonly #inOrder = inOrder()
  #lastSetCountTap = 0
  #leave = () => {}

  constructor(
    readonly services: IdeaPageServices,
    { id, source, idea, fromCollectionSets }: PageArguments['/ideaDetail'],
  ) {
    super({ status: 'initial', idea: idea ? withoutDetails(idea) : null, isOld: false, instructionPages: 0 })
    const { api, events } = services
    this.#id = id
    this.#showsPhotos = !fromCollectionSets
    this.parts = new IdeaPartsBloc(services, id, !fromCollectionSets)
    const photosAgain: WhenOld = (isBack) =>
      void isBack.then(() => this.isClosed || void this.photos.refresh())
    this.photos = listPosts(services, (cursor) =>
      fetchIdeaPhotos(api, id, cursor, photosAhead, this.state.status === 'success' ? null : photosAgain),
    )
    this.report = new IdeaAnalytics(services, this, source)
    this.onClose(
      this.parts.subscribe(() => this.#countParts()),
      () => this.parts.close(),
      () => this.photos.close(),
      () => this.setCountDue(),
      events.on('UserHidden', ({ userId }) => {
        if (this.state.idea?.author?.id !== userId) return
        this.#changeIdea({ author: null })
        // What they have sent in goes with them.
        this.#lookAgain()
      }),
      events.on('IdeaHidden', (hidden) => hidden.id === id && this.#lookAgain()),
      events.on('UserCraftsChanged', () => void this.photos.refresh()),
      events.on('UserChanged', () => void this.load()),
      events.on('LanguageChanged', () => void this.load()),
      events.on(
        'ConnectionRestored',
        () => this.state.status === 'error' && void this.#load(this.photos.renew()),
      ),
    )
  }

  async load(): Promise<void> {
    this.emit({ status: 'loading' })
    await this.#load(this.#showsPhotos && this.photos.refresh())
  }

  async #load(photos: false | Promise<void>): Promise<void> {
    const isNewest = this.#newestLoad()
    try {
      const [found, instructionPages] = await Promise.all([
        this.#fetchIdea(isNewest),
        countInstructionPages(this.services.api, this.#id, () => {}),
      ])
      if (!isNewest()) return
      this.#ideaCame(found)
      this.emit({ status: 'success', instructionPages })
      await photos
      if (isNewest()) this.report.ideaShown()
    } catch (error) {
      if (isNewest()) this.#failed(failedStatus(error))
      throwUnlessApiError(error)
    }
  }

  /** An old one is followed by the new. */
  async #fetchIdea(isNewest: () => boolean): Promise<FoundIdea> {
    let isOld = false
    const whenOld: WhenOld = (isBack) => {
      isOld = true
      void isBack.then(() => this.#renew(isNewest))
    }
    // Until the parts are compared, what the list knew of them holds.
    const idea = await fetchIdea(this.services.api, this.#id, this.state.idea?.userPartCount, whenOld)
    return { idea, isOld }
  }

  async #renew(isNewest: () => boolean): Promise<void> {
    if (!isNewest()) return
    try {
      const found = await this.#fetchIdea(isNewest)
      if (isNewest()) this.#ideaCame(found)
    } catch (error) {
      if (isNewest() && failedStatus(error) === 'gone') this.#failed('gone')
      throwUnlessApiError(error)
    }
  }

  /** It may be gone. */
  #lookAgain(): void {
    if (this.state.status === 'success') void this.#renew(this.#newestLoad())
  }

  #failed(status: 'error' | 'gone'): void {
    if (status === 'error') return this.emit({ status })
    this.emit({ status, idea: null })
    // The lists that led here don't know it yet.
    this.services.events.send('IdeaHidden', { id: this.#id })
  }

  #ideaCame({ idea, isOld }: FoundIdea): void {
    this.#savedSetCount = idea.set?.userCount ?? 0
    this.emit({ idea, isOld })
    this.parts.ideaLoaded(idea.parts)
    this.#countParts()
  }

  startTapped(): void {
    this.report.startTapped()
    this.services.sounds.playHapticFeedback('mediumImpact')
  }

  sharedLink(by: string): SharedLink | null {
    const { idea } = this.state
    return idea && sharedIdea(idea, by, webAddress(this.services.config, 'ideas', idea.id))
  }

  /** Gives whether the tap on "Save" came to anything. */
  async saveTapped(): Promise<boolean> {
    const { status, idea } = this.state
    if (status !== 'success' || !idea) return true
    const { savedIdeas, sounds } = this.services
    const isSaved = savedIdeas.isMarked(idea.id, idea.isFavorite)
    if (isSaved) sounds.playHapticFeedback('lightImpact')
    else sounds.playSoundEffect('bookmark', 'lightImpact')
    const outcome = await savedIdeas.tapped(idea.id, isSaved)
    if (outcome === 'saved') this.report.favoriteTapped(!isSaved)
    if (outcome === 'gone') this.#failed('gone')
    return outcome !== 'error'
  }

  /** Counts at once, and saves the last number when the taps pause or it is due. */
  async setCountChanged(count: number): Promise<void> {
    const { idea, isOld } = this.state
    const set = idea?.set
    if (!set || isOld) return
    const { api, events } = this.services
    const tap = ++this.#lastSetCountTap
    const isLast = () => tap === this.#lastSetCountTap
    this.#changeSetCount(count)
    const left = new Promise<void>((resolve) => (this.#leave = resolve))
    await Promise.race([wait(quiet), left])
    if (!isLast()) return
    try {
      await this.#inOrder(() => saveSetCount(api, { id: idea.id, set }, count), left)
      this.#savedSetCount = count
      events.send('PartsChanged', {})
    } catch (error) {
      if (isLast()) this.#changeSetCount(this.#savedSetCount)
      throw error
    }
  }

  /** To be called when the user leaves, even if only for a while: the app may be closed for good then. */
  setCountDue(): void {
    this.#leave()
  }

  /** How many of the idea's parts the user has: none, as far as anybody knows, of an idea without a list of them. */
  #countParts(): void {
    const { status, found } = this.parts.state
    if (status === 'success')
      this.#changeIdea({ userPartCount: found.reduce((sum, { quantity }) => sum + quantity, 0) })
  }

  #changeSetCount(userCount: number): void {
    const set = this.state.idea?.set
    if (set) this.#changeIdea({ set: { ...set, userCount } })
  }

  #changeIdea(change: Partial<IdeaSummary>): void {
    const { idea } = this.state
    if (idea) this.emit({ idea: { ...idea, ...change } })
  }
}

/** Enough to draw the page's head while the rest is on its way. */
function withoutDetails(idea: IdeaItem): IdeaSummary {
  return {
    ...idea,
    imageUrls: [idea.imageUrl],
    parts: [],
    tags: [],
    hasPartMarkup: false,
    parent: null,
    children: [],
    set: null,
    notes: null,
  }
}
