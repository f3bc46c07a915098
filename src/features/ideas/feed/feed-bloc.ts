import { throwUnlessApiError } from '../../../core/api/api'
import type { IdeaItem } from '../../../core/models/idea'
import type { ScanMode } from '../../../core/models/scan-mode'
import { PagedListBloc } from '../../../core/paged-list-bloc'
import type { PickServices } from '../../../core/services'
import { StateHolder } from '../../../core/state-holder'
import { fetchIdeasGroups, type IdeasQuery, type IdeasFeedPage, type IdeasGroup } from './api'
import {
  type IdeasFilters,
  loadIdeasFilters,
  type IdeaSize,
  saveIdeasFilters,
  type PartsMatchFilter,
} from '../filters/filters'
import { observeParts } from '../../parts-source'
import { FeedAnalytics } from './feed-analytics'
import { FeedLoader } from './feed-loader'

interface IdeasFeedState extends IdeasQuery {
  /** Whether the user's bricks are known. Until then no ideas can be requested. */
  readonly isReady: boolean
  /** The groups from the server, without "All". */
  readonly groups: readonly IdeasGroup[]
}

type IdeasFeedServices = PickServices<
  'api' | 'events' | 'preferences' | 'analytics' | 'userParts' | 'ideaProgress'
>

/** Delay before a tapped group is requested, so that quick taps on several groups send only one request. */
const groupDebounceMs = 300

/** Ideas for the user's bricks, filtered by group, size, and how many of their parts the user has. */
export class IdeasFeedBloc extends StateHolder<IdeasFeedState> {
  readonly ideas: PagedListBloc<IdeaItem>
  readonly analytics: FeedAnalytics
  readonly #loader: FeedLoader
  /**
   * The server sends groups with each page of ideas, and also separately. This guard keeps an older response
   * from replacing newer groups.
   */
  readonly #latestGroups = this.createLatestGuard()
  /** Keeps a response for previous filters from changing the match filter. */
  readonly #latestPage = this.createLatestGuard()
  /** Filters that the user has chosen before the feed was ready. */
  #earlyFilters: Partial<IdeasFilters> = {}
  /** Whether the match filter is the default one for scans. If it finds nothing, the feed shows all ideas. */
  #isDefaultFilter = false

  constructor(private readonly services: IdeasFeedServices) {
    // Starts with the source and filters stored on the phone, so that the first frame already shows them.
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
    this.onClose(
      events.on('UserHidden', ({ userId }) => {
        // Ideas from the catalogue stay, but without the name of the blocked author.
        this.ideas.changeItems((ideas) =>
          ideas.map((idea) => (idea.author?.id === userId ? { ...idea, author: null } : idea)),
        )
        // Saved ideas disappear if the blocked user has submitted them.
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

  /** `groupId`: null for all groups. */
  groupTapped(groupId: string | null): void {
    if (groupId === this.state.groupId) return
    this.analytics.groupTapped(groupId)
    this.#restart({ groupId }, groupDebounceMs)
  }

  matchFilterChosen(matchFilter: PartsMatchFilter): void {
    this.#isDefaultFilter = false
    this.#applyFilters({ matchFilter })
    this.analytics.matchFilterChosen()
  }

  /** `size`: null for all sizes. */
  sizeChosen(size: IdeaSize | null): void {
    this.#applyFilters({ size })
    this.analytics.sizeChosen()
  }

  #applyFilters(filters: Partial<IdeasFilters>): void {
    if (this.state.isReady) return this.#restart(filters)
    this.#earlyFilters = { ...this.#earlyFilters, ...filters }
    this.emit(filters)
  }

  #reset(): void {
    this.ideas.clear()
    this.emit({ isReady: false, source: this.services.userParts.state.selectedSource, groups: [] })
  }

  /** Starts a new feed for another source of bricks or a new scan. */
  #startFeed(source: ScanMode | null): void {
    const filters = loadIdeasFilters(source, this.services.preferences)
    const { size = filters.size, matchFilter } = this.#earlyFilters
    this.#earlyFilters = {}
    this.#isDefaultFilter = source === 'single' && !matchFilter
    this.#restart({
      isReady: true,
      source,
      groupId: null,
      size,
      // Without bricks, a match filter would hide all ideas.
      matchFilter: (source && matchFilter) || filters.matchFilter,
    })
  }

  #restart(change: Partial<IdeasFeedState>, debounceMs = 0): void {
    this.#latestGroups.invalidate()
    this.#latestPage.invalidate()
    this.emit(change)
    void this.ideas.restart(debounceMs)
  }

  /** Reloads the ideas, but keeps the scroll position. */
  #refresh(): void {
    void this.ideas.refreshInPlace()
  }

  async #loadPage(cursor: string): Promise<IdeasFeedPage> {
    const query = this.state
    const isLatestPage = this.#latestPage()
    const areGroupsLatest = this.#latestGroups()
    try {
      const page = await this.#loader.load(query, cursor, this.ideas.state.items.length > 0)
      if (!isLatestPage()) return page
      // The default match filter may find nothing for a small scan. The feed then loads again without the
      // filter, because the closest ideas are better than an empty feed.
      if (!page.totalCount && this.#isDefaultFilter && !query.groupId && !query.size) {
        this.#isDefaultFilter = false
        this.emit({ matchFilter: 'everything' })
        return await this.#loadPage(cursor)
      }
      if (areGroupsLatest()) this.#groupsLoaded(page.groups)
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

  /** Keeps the selected group even if its last idea is gone, so that the selection stays visible. */
  #groupsLoaded(groups: readonly IdeasGroup[]): void {
    const { groupId, groups: previousGroups } = this.state
    const index = previousGroups.findIndex(({ id }) => id === groupId)
    const isMissing = index >= 0 && !groups.some(({ id }) => id === groupId)
    this.emit({ groups: isMissing ? groups.toSpliced(index, 0, previousGroups[index]!) : groups })
  }

  /**
   * Called when the user's saved or recent ideas have changed. If that group is open, an added idea appears
   * immediately, while a removed one stays until the user leaves the group. `ideaId`: undefined if several
   * ideas may have changed.
   */
  #userGroupChanged(groupId: 'saved' | 'recent', ideaId?: string): void {
    if (!this.state.isReady) return
    if (this.state.groupId === groupId && !this.ideas.state.items.some(({ id }) => id === ideaId))
      this.#refresh()
    // The server leaves out empty groups, so the list of groups may have changed.
    else void this.#loadGroups()
  }

  async #loadGroups(): Promise<void> {
    const isLatest = this.#latestGroups()
    try {
      const groups = await fetchIdeasGroups(this.services.api, this.state)
      if (isLatest()) this.#groupsLoaded(groups)
    } catch (error) {
      // No error is shown: the previous groups stay usable, and the next page of ideas comes with new groups.
      throwUnlessApiError(error)
    }
  }
}
