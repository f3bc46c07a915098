import { throwUnlessApiError, type WhenOld } from '../../../core/api/api'
import { isEqual } from '../../../core/is-equal'
import type { IdeaItem } from '../../../core/models/idea'
import type { ScanMode } from '../../../core/models/scan-mode'
import type { UserPartsInfo } from '../../../core/models/user-parts-info'
import { PagedListBloc } from '../../../core/paging'
import type { Use } from '../../../core/services'
import { onChange, StateHolder } from '../../../core/state-holder'
import {
  fetchIdeasFeed,
  fetchIdeasGroups,
  type IdeasChoice,
  type IdeasFeedPage,
  type IdeasGroup,
} from './api'
import { type IdeaSize, keepIdeasFilters, type PartsMatchFilter, readIdeasFilters } from '../filters/filters'
import { FeedAnalytics } from './feed-analytics'

export interface IdeasFeedState extends IdeasChoice {
  /** Whose parts count is known; until then there is nothing to ask for. */
  readonly isReady: boolean
  /** Without the one that stands for all. */
  readonly groups: readonly IdeasGroup[]
}

export type IdeasFeedServices = Use<
  'api' | 'events' | 'preferences' | 'analytics' | 'userParts' | 'ideaProgress'
>

/** While the user taps from one group to the next, only the last one is asked for. */
const quiet = 300

/** What can be built from the user's parts, narrowed by group, size and by how much of it must lie at hand. */
export class IdeasFeedBloc extends StateHolder<IdeasFeedState> {
  readonly ideas: PagedListBloc<IdeaItem>
  readonly report: FeedAnalytics
  readonly #services: IdeasFeedServices
  readonly #newestGroups = this.newest()
  /** The scan, sets or pockets that the feed was set up for. */
  #parts: string | undefined
  /** What the user had before it changed; the feed waits until it is known what has become of it. */
  #partsBefore: UserPartsInfo | undefined
  /** The user has chosen filters that are kept as soon as they have led to ideas. */
  #hasNewFilters = false
  /** The match filter came with the parts; the user has not chosen any. */
  #isFilterGiven = false
  /** The user has come to the tab and is still to see ideas. */
  #isShownNewly = false
  /** The ideas are those that the server knew before it went away. */
  #isBehind = false

  constructor(services: IdeasFeedServices) {
    super({ isReady: false, source: null, groupId: null, groups: [], matchFilter: 'everything', size: null })
    this.#services = services
    this.report = new FeedAnalytics(services, this)
    this.ideas = new PagedListBloc({
      load: (cursor) => this.#loadPage(cursor),
      idOf: ({ id }) => id,
      events: services.events,
    })
    this.onClose(() => this.ideas.close())
    this.onClose(
      onChange(
        this.ideas,
        ({ status }) => status,
        (status) => status === 'success' && this.#ideasCame(),
      ),
    )

    const { events, userParts } = services
    // Their ideas stay, but name nobody any more.
    this.onClose(
      events.on('UserHidden', ({ userId }) =>
        this.ideas.changeItems((ideas) =>
          ideas.map((idea) => (idea.author?.id === userId ? { ...idea, author: null } : idea)),
        ),
      ),
    )
    this.#userPartsChanged()
    this.onClose(userParts.subscribe(() => this.#userPartsChanged()))
    this.onClose(events.on('PartsChanged', () => (this.#partsBefore ??= userParts.state.data)))
    this.onClose(events.on('IdeaFavoriteChanged', ({ ideaId }) => this.#ownGroupChanged('saved', ideaId)))
    this.onClose(events.on('InstructionPageChanged', ({ ideaId }) => this.#ownGroupChanged('recent', ideaId)))
  }

  tabShown(): void {
    this.#isShownNewly = true
    if (this.ideas.state.status === 'success') this.#ideasCame()
  }

  /** null: all groups. */
  groupTapped(groupId: string | null): void {
    if (groupId === this.state.groupId) return
    this.report.groupTapped(groupId)
    this.#restart({ groupId }, quiet)
  }

  matchFilterChosen(matchFilter: PartsMatchFilter): void {
    this.#isFilterGiven = false
    this.#filtersChosen({ matchFilter })
    this.report.matchFilterChosen()
  }

  /** null: ideas of all sizes. */
  sizeChosen(size: IdeaSize | null): void {
    this.#filtersChosen({ size })
    this.report.sizeChosen()
  }

  #filtersChosen(filters: { matchFilter: PartsMatchFilter } | { size: IdeaSize | null }): void {
    this.#hasNewFilters = true
    this.#restart(filters)
  }

  /** Other parts begin a feed of their own. */
  #userPartsChanged(): void {
    const { status, selectedSource: source, data } = this.#services.userParts.state
    if (status === 'initial') {
      // Nothing of the user before may stay.
      this.#parts = undefined
      this.ideas.clear()
      this.emit({ isReady: false, groups: [] })
    }
    if (status !== 'success') return
    const parts = `${source} ${source === 'single' ? data.scanDate?.getTime() : ''}`
    const before = this.#partsBefore
    this.#partsBefore = undefined
    if (parts === this.#parts) {
      if (before && isOther(data, before, source)) this.#refresh()
      return
    }
    this.#parts = parts
    this.#hasNewFilters = false
    this.#isFilterGiven = source === 'single'
    this.#restart({ isReady: true, source, groupId: null, ...this.#filtersFor(source) })
  }

  #filtersFor(source: ScanMode | null): Pick<IdeasFeedState, 'matchFilter' | 'size'> {
    if (source === 'single') return { matchFilter: 'essentialParts', size: null }
    const kept = readIdeasFilters(this.#services.preferences)
    // Who has no parts would find nothing, and has no button to change it.
    return source ? kept : { ...kept, matchFilter: 'everything' }
  }

  #restart(change: Partial<IdeasFeedState>, wait = 0): void {
    this.#newestGroups()
    this.emit(change)
    void this.ideas.restart(wait)
  }

  /** The user stays at the same place among the ideas. */
  #refresh(): void {
    void this.ideas.refreshInPlace()
  }

  async #loadPage(cursor: string): Promise<IdeasFeedPage> {
    const choice = this.state
    const isNewest = this.#newestGroups()
    const { items, page: part } = this.ideas.state
    // A refresh that fails leaves what is shown.
    const mayBeOld = !items.length || (part === 'next' && this.#isBehind)
    let isOld = false
    const whenOld: WhenOld = (isBack) => {
      isOld = this.#isBehind = true
      void isBack.then(() => this.#serverIsBack())
    }
    try {
      const page = await fetchIdeasFeed(this.#services.api, choice, cursor, mayBeOld ? whenOld : null)
      if (!isNewest()) return page
      // For a small pile the ideas that come nearest are better than none.
      if (!page.totalCount && this.#isFilterGiven && !choice.groupId && !choice.size) {
        this.#isFilterGiven = false
        this.emit({ matchFilter: 'everything' })
        return await this.#loadPage(cursor)
      }
      this.#groupsCame(page.groups)
      return isOld && !cursor && (!choice.groupId || choice.groupId === 'recent')
        ? { ...page, items: [...(await this.#ideasUnderWay()), ...page.items] }
        : page
    } catch (error) {
      this.report.feedFailed(error, choice, cursor)
      throw error
    }
  }

  #serverIsBack(): void {
    if (this.#isBehind) this.#refresh()
    this.#isBehind = false
  }

  /** They can be gone on with while the server is away. */
  async #ideasUnderWay(): Promise<readonly IdeaItem[]> {
    const builds = await this.#services.ideaProgress.buildsUnderWay()
    return builds.map(({ idea }) => idea)
  }

  #ideasCame(): void {
    if (this.#isShownNewly) this.report.feedShown()
    this.#isShownNewly = false
    // Quick play begins with its own filters each time; those for sets and pockets stay as they were.
    if (this.#hasNewFilters && this.state.source !== 'single')
      keepIdeasFilters(this.#services.preferences, this.state)
    this.#hasNewFilters = false
  }

  /** The chosen group stays even when it has just lost its last idea, so that it can be left. */
  #groupsCame(groups: readonly IdeasGroup[]): void {
    const { groupId, groups: before } = this.state
    const place = before.findIndex(({ id }) => id === groupId)
    const isLost = place >= 0 && !groups.some(({ id }) => id === groupId)
    this.emit({ groups: isLost ? groups.toSpliced(place, 0, before[place]!) : groups })
  }

  /** The user's own groups come and go with what is in them. An idea that is listed keeps its place there. */
  #ownGroupChanged(groupId: 'saved' | 'recent', ideaId: string): void {
    if (!this.state.isReady) return
    if (this.state.groupId === groupId && !this.ideas.state.items.some(({ id }) => id === ideaId))
      this.#refresh()
    else void this.#loadGroups()
  }

  async #loadGroups(): Promise<void> {
    const isNewest = this.#newestGroups()
    try {
      const groups = await fetchIdeasGroups(this.#services.api, this.state)
      if (isNewest()) this.#groupsCame(groups)
    } catch (error) {
      // The old ones still lead to their ideas, and the next page brings new ones.
      throwUnlessApiError(error)
    }
  }
}

/** Whether a source may hold other parts. A change that only others show leaves the feed at its place. */
function isOther(now: UserPartsInfo, before: UserPartsInfo, source: ScanMode | null): boolean {
  return source !== null && (isEqual(now, before) || !isEqual(now[source], before[source]))
}
