import type { AnalyticsService } from '../../../core/analytics/analytics'
import type { AnalyticsSource } from '../../../core/analytics/source'
import type { IdeaItem } from '../../../core/models/idea'
import type { ScanMode } from '../../../core/models/scan-mode'
import type { PickServices } from '../../../core/services'
import { workshopSourceName } from '../../parts-source'
import type { IdeasQuery } from './api'
import { matchThresholds } from '../filters/filters'
import { ideaProperties } from '../idea-properties'
import type { IdeasFeedBloc } from './feed-bloc'

const analyticsSources: Record<ScanMode, AnalyticsSource> = {
  single: 'quick_play_ideas_feed',
  collection: 'sets_ideas_feed',
  multiscan: 'pockets_ideas_feed',
}

/** Logs analytics events for the ideas feed. */
export class FeedAnalytics {
  /** Whether a visit to the tab still has to be logged, which happens once the ideas have loaded. */
  #isVisitUnreported = false

  constructor(
    private readonly services: PickServices<'analytics' | 'userParts'>,
    private readonly feed: IdeasFeedBloc,
  ) {}

  tabShown(): void {
    this.#isVisitUnreported = true
    if (this.feed.ideas.state.status === 'success') this.ideasLoaded()
  }

  ideasLoaded(): void {
    if (!this.#isVisitUnreported) return
    this.#isVisitUnreported = false
    const { source, size, matchFilter } = this.feed.state
    this.#log('ideas_feed_shown', {
      ideas_count: this.#ideasCount,
      state: this.#partsSourceName,
      current_filters: size ?? `All, ${matchFilter}`,
      parts_count: source ? this.services.userParts.state.data[source].brickCount : 0,
      group_name: this.#groupName(this.feed.state.groupId),
    })
  }

  searchTapped(): void {
    this.#log('ideas_search_button_tapped', { state: this.#partsSourceName })
  }

  groupTapped(groupId: string | null): void {
    this.#log('ideas_group_tapped', { group_name: this.#groupName(groupId), state: this.#partsSourceName })
  }

  sizeFilterTapped(): void {
    this.#log('size_filter_tapped', { state: this.feed.state.size ?? 'All' })
  }

  sizeChosen(): void {
    this.#log('show_chosen_size_tapped', { state: this.feed.state.size ?? 'All' })
  }

  matchFilterTapped(): void {
    const { source, matchFilter } = this.feed.state
    this.#log('parts_match_filter_tapped', { state: source ? matchFilter : 'no_filter' })
  }

  matchFilterChosen(): void {
    this.#log('show_chosen_match_tapped', { state: this.feed.state.matchFilter })
  }

  matchIntroAnswered(answer: 'later' | 'get_started'): void {
    this.#log(`${answer}_match_tapped`, {})
  }

  /** Logs the tap. Returns the `source` that the idea page adds to its own events. */
  ideaTapped(idea: IdeaItem): AnalyticsSource {
    const source = this.#ideaSource
    const group_name = this.#groupName(this.feed.state.groupId)
    this.#log('idea_tapped', { group_name, ...ideaProperties(idea), source })
    return source
  }

  feedFailed(error: unknown, query: IdeasQuery, cursor: string): void {
    this.#log('ideas_feed_error', {
      error: String(error),
      parts_filter: query.matchFilter,
      buildable_size: query.size ?? '',
      data_source: query.source ?? 'Empty',
      is_demo: String(this.services.userParts.state.data.isDemo),
      filter_id: query.groupId ?? 'all',
      cursor,
      page_size: 16,
      match_threshold: matchThresholds[query.matchFilter],
    })
  }

  get #ideaSource(): AnalyticsSource {
    const { source } = this.feed.state
    if (!this.#ideasCount) return 'without_parts_ideas_feed'
    if (this.services.userParts.state.data.isDemo) return 'demo'
    return source ? analyticsSources[source] : 'without_parts_ideas_feed'
  }

  get #ideasCount(): number {
    return this.feed.ideas.state.totalCount
  }

  get #partsSourceName(): string {
    return workshopSourceName(this.services.userParts.state, this.#ideasCount)
  }

  #groupName(groupId: string | null): string {
    return this.feed.state.groups.find(({ id }) => id === groupId)?.name ?? 'All'
  }

  #log(name: string, properties: Parameters<AnalyticsService['logAnalyticsEvent']>[1]): void {
    this.services.analytics.logAnalyticsEvent(name, properties)
  }
}
