import { throwUnlessApiError } from '../../../core/api/api'
import type { IdeaItem } from '../../../core/models/idea'
import type { ScanMode } from '../../../core/models/scan-mode'
import { PagedListBloc } from '../../../core/paged-list-bloc'
import type { PickServices } from '../../../core/services'
import { StateHolder } from '../../../core/state-holder'
import { fetchIdeasGroups, type IdeasQuery, type IdeasFeedPage, type IdeasGroup } from './api'
import { loadIdeasFilters, type IdeaSize, saveIdeasFilters, type PartsMatchFilter } from '../filters/filters'
import { observeParts } from '../../parts-source'
import { FeedAnalytics } from './feed-analytics'
import { FeedLoader } from './feed-loader'

interface IdeasFeedState extends IdeasQuery {
  /** Whose parts count is known; until then there is nothing to ask for. */
  readonly isReady: boolean
  /** Without the one that stands for all. */
  readonly groups: readonly IdeasGroup[]
}

type IdeasFeedServices = PickServices<
  'api' | 'events' | 'preferences' | 'analytics' | 'userParts' | 'ideaProgress'
>

/** While the user taps from one group to the next, only the last one is asked for. */
const groupDebounceMs = 300

/** What can be built from the user's parts, narrowed by group, size and by how much of it must lie at hand. */
export class IdeasFeedBloc extends StateHolder<IdeasFeedState> {
  readonly ideas: PagedListBloc<IdeaItem>
  readonly analytics: FeedAnalytics
  readonly #loader: FeedLoader
  readonly #latestGroups = this.createLatestGuard()
  /** The match filter came with the parts; the user has not chosen any. */
  #isDefaultFilter = false

  constructor(private readonly services: IdeasFeedServices) {
    // What the phone knows from the last time stands from the first picture on, in its place.
    const { selectedSource: source } = services.userParts.state
    const filters = loadIdeasFilters(source, services.preferences)
    super({ isReady: false, source, groupId: null, groups: [], ...filters })
    this.analytics = new FeedAnalytics(services, this)
    this.#loader = new FeedLoader(services, () => this.#refresh())
    this.ideas = new PagedListBloc({
      load: (cursor) => this.#loadPage(cursor),
      idOf: ({ id }) => id,
      events: services.events,
    })
    this.onClose(() => this.ideas.close())
    this.onClose(this.ideas.on('status', (status) => status === 'success' && this.#ideasLoaded()))

    const { events } = services
    // Their ideas stay, but name nobody any more; only what they have sent in goes, and can be among the saved ones.
    this.onClose(
      events.on('UserHidden', ({ userId }) => {
        this.ideas.changeItems((ideas) =>
          ideas.map((idea) => (idea.author?.id === userId ? { ...idea, author: null } : idea)),
        )
        this.#userGroupChanged('saved')
      }),
      observeParts(services, {
        reset: () => this.#reset(),
        restart: (source) => this.#startFeed(source),
        refresh: () => this.#refresh(),
      }),
      events.on('IdeaFavoriteChanged', ({ ideaId }) => this.#userGroupChanged('saved', ideaId)),
      events.on('IdeaHidden', (hidden) => {
        this.ideas.changeItems((ideas) => ideas.filter(({ id }) => id !== hidden.id))
        this.#userGroupChanged('saved', hidden.id)
      }),
      events.on('InstructionPageChanged', ({ ideaId }) => this.#userGroupChanged('recent', ideaId)),
    )
  }

  /** null: all groups. */
  groupTapped(groupId: string | null): void {
    if (groupId === this.state.groupId) return
    this.analytics.groupTapped(groupId)
    this.#restart({ groupId }, groupDebounceMs)
  }

  matchFilterChosen(matchFilter: PartsMatchFilter): void {
    this.#isDefaultFilter = false
    this.#restart({ matchFilter })
    this.analytics.matchFilterChosen()
  }

  /** null: ideas of all sizes. */
  sizeChosen(size: IdeaSize | null): void {
    this.#restart({ size })
    this.analytics.sizeChosen()
  }

  #reset(): void {
    this.ideas.clear()
    this.emit({ isReady: false, source: this.services.userParts.state.selectedSource, groups: [] })
  }

  /** Other parts begin a feed of their own. */
  #startFeed(source: ScanMode | null): void {
    this.#isDefaultFilter = source === 'single'
    const filters = loadIdeasFilters(source, this.services.preferences)
    this.#restart({ isReady: true, source, groupId: null, ...filters })
  }

  #restart(change: Partial<IdeasFeedState>, debounceMs = 0): void {
    this.#latestGroups.invalidate()
    this.emit(change)
    void this.ideas.restart(debounceMs)
  }

  /** The user stays at the same place among the ideas. */
  #refresh(): void {
    void this.ideas.refreshInPlace()
  }

  async #loadPage(cursor: string): Promise<IdeasFeedPage> {
    const query = this.state
    const isNewest = this.#latestGroups()
    try {
      const page = await this.#loader.load(query, cursor, this.ideas.state.items.length > 0)
      if (!isNewest()) return page
      // For a small pile the ideas that come nearest are better than none.
      if (!page.totalCount && this.#isDefaultFilter && !query.groupId && !query.size) {
        this.#isDefaultFilter = false
        this.emit({ matchFilter: 'everything' })
        return await this.#loadPage(cursor)
      }
      this.#groupsLoaded(page.groups)
      return page
    } catch (error) {
      this.analytics.feedFailed(error, query, cursor)
      throw error
    }
  }

  #ideasLoaded(): void {
    this.analytics.ideasLoaded()
    saveIdeasFilters(this.state.source, this.state, this.services.preferences)
  }

  /** The chosen group stays even when it has just lost its last idea, so that it can be left. */
  #groupsLoaded(groups: readonly IdeasGroup[]): void {
    const { groupId, groups: previousGroups } = this.state
    const index = previousGroups.findIndex(({ id }) => id === groupId)
    const isMissing = index >= 0 && !groups.some(({ id }) => id === groupId)
    this.emit({ groups: isMissing ? groups.toSpliced(index, 0, previousGroups[index]!) : groups })
  }

  /**
   * The user's own groups come and go with what is in them. An idea that is listed keeps its place there; without one
   * nobody knows here which have changed.
   */
  #userGroupChanged(groupId: 'saved' | 'recent', ideaId?: string): void {
    if (!this.state.isReady) return
    if (this.state.groupId === groupId && !this.ideas.state.items.some(({ id }) => id === ideaId))
      this.#refresh()
    else void this.#loadGroups()
  }

  async #loadGroups(): Promise<void> {
    const isNewest = this.#latestGroups()
    try {
      const groups = await fetchIdeasGroups(this.services.api, this.state)
      if (isNewest()) this.#groupsLoaded(groups)
    } catch (error) {
      // The old ones still lead to their ideas, and the next page brings new ones.
      throwUnlessApiError(error)
    }
  }
}
