import type { WhenOld } from '../../../core/api/api'
import { inOrder } from '../../../core/in-order'
import { LoadingHolder } from '../../../core/loading-holder'
import type { IdeaItem, IdeaSummary } from '../../../core/models/idea'
import type { LoadStatus } from '../../../core/models/load-status'
import type { UserCraft } from '../../../core/models/user-craft'
import type { PageArguments } from '../../../core/navigation/route'
import type { PagedListBloc } from '../../../core/paging'
import type { Use } from '../../../core/services'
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

export type IdeaPageServices = Use<
  'api' | 'events' | 'analytics' | 'config' | 'sounds' | 'userParts' | 'savedIdeas' | 'abuseReports'
>

/** What the page loads of the photos; the rest is on a page of its own. */
export const photosAhead = 14
export const mostSets = 100
/** Milliseconds without a tap until the number of sets is saved. */
const quiet = 500

/** The page of one idea. Its parts and its photos are loaded beside it, and fail by themselves. */
export class IdeaPageBloc extends LoadingHolder<IdeaPageState> {
  readonly parts: IdeaPartsBloc
  readonly photos: PagedListBloc<UserCraft>
  readonly report: IdeaAnalytics
  readonly #id: string
  readonly #showsPhotos: boolean
  readonly #load = this.loading({
    ask: async () => {
      let isOld = false
      const whenOld: WhenOld = (isBack) => {
        isOld = true
        void isBack.then(() => this.isClosed || void this.#load({ isAsked: false }))
      }
      const { api } = this.services
      // Until the parts are compared, what the list knew of them holds.
      const [idea, instructionPages] = await Promise.all([
        fetchIdea(api, this.#id, this.state.idea?.userPartCount, whenOld),
        countInstructionPages(api, this.#id, () => {}),
      ])
      return { idea, isOld, instructionPages }
    },
    show: (found) => {
      this.#savedSetCount = found.idea.set?.userCount ?? 0
      this.emit({ ...found, status: 'success' })
      this.parts.ideaLoaded(found.idea.parts)
      this.#countParts()
      void this.#reportShown()
    },
    tell: (status) => (status === 'gone' ? this.#gone() : this.emit({ status })),
  })
  /** What the server has. The screen is ahead of it while a tap is being saved. */
  #savedSetCount = 0
  /** Pending photos, whose number belongs to the report; null once the load is reported. */
  #unreported: Promise<unknown> | null = null
  readonly #inOrder = inOrder()
  #lastSetCountTap = 0
  #leave = () => {}

  constructor(
    readonly services: IdeaPageServices,
    { id, source, idea, fromCollectionSets }: PageArguments['/ideaDetail'],
  ) {
    super(services.events, {
      status: 'initial',
      idea: idea ? withoutDetails(idea) : null,
      isOld: false,
      instructionPages: 0,
    })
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
    )
  }

  async load(): Promise<void> {
    const photos = this.#showsPhotos ? this.photos.refresh() : Promise.resolve()
    this.#unreported = photos
    await Promise.all([this.#load(), photos])
  }

  /** Reports each load once, also if it succeeds only after the server is back. */
  async #reportShown(): Promise<void> {
    const photos = this.#unreported
    this.#unreported = null
    if (!photos) return
    await photos
    if (!this.isClosed) this.report.ideaShown()
  }

  /** It may be gone. */
  #lookAgain(): void {
    if (this.state.status === 'success') void this.#load({ isAsked: false })
  }

  #gone(): void {
    this.emit({ status: 'gone', idea: null })
    // The lists that led here don't know it yet.
    this.services.events.send('IdeaHidden', { id: this.#id })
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
    if (outcome === 'gone') this.#gone()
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
