import type { AnalyticsProperties } from '../../../core/analytics/analytics'
import type { AnalyticsSource } from '../../../core/analytics/source'
import type { IdeaSummary } from '../../../core/models/idea'
import type { PickServices } from '../../../core/services'
import { workshopSourceName } from '../../parts-source'
import { ideaEventProperties } from '../idea-properties'
import type { IdeaPageBloc } from './idea-page-bloc'

/** Logs analytics events for the idea page. */
export class IdeaAnalytics {
  constructor(
    private readonly services: PickServices<'analytics' | 'userParts'>,
    private readonly page: IdeaPageBloc,
    private readonly source: AnalyticsSource,
  ) {}

  ideaShown(): void {
    this.#log('idea_shown', (idea) => this.#allProperties(idea))
  }

  startTapped(): void {
    this.#log('start_building_tapped', (idea) => this.#allProperties(idea))
  }

  shareTapped(): void {
    this.#log('share_idea_tapped', (idea) => this.#properties(idea))
  }

  favoriteTapped(isFavorite: boolean): void {
    this.#log('favorite_tapped', ({ id, name }) => ({
      idea_id: id,
      idea_name: name,
      source: this.source,
      state_before_tap: isFavorite ? 'set_to_favorite' : 'not_set_to_favorite',
    }))
  }

  /** `count`: how many copies of the set the user owned before the tap. */
  purchasedTapped(count: number): void {
    this.#log('purchased_tapped', ({ id, name }) => ({
      idea_id: id,
      idea_name: name,
      purchased_count: count,
      source: this.source,
    }))
  }

  /** Returns properties for the event that is logged when the user posts a photo of this idea. */
  photoProperties(): AnalyticsProperties | undefined {
    const { idea, instructionPageCount } = this.page.state
    if (!idea) return undefined
    const { idea_id, ...properties } = ideaEventProperties(idea, instructionPageCount)
    return {
      item_id: idea_id ?? '',
      ...properties,
      page_count: instructionPageCount,
      source: this.source,
      state: this.#partsState,
    }
  }

  get #partsState(): string {
    const { data } = this.services.userParts.state
    return workshopSourceName({ data, selectedSource: this.page.parts.state.source })
  }

  #allProperties(idea: IdeaSummary): AnalyticsProperties {
    return { ...this.#properties(idea), source: this.source, groups_name: idea.tags.join(', ') }
  }

  #properties(idea: IdeaSummary): AnalyticsProperties {
    const { photos, state } = this.page
    return {
      ...ideaEventProperties(idea, state.instructionPageCount),
      state: this.#partsState,
      photo_creation_count: photos.state.totalCount,
      creator: idea.author?.username ?? 'lego',
    }
  }

  #log(name: string, propertiesOf: (idea: IdeaSummary) => AnalyticsProperties): void {
    const { idea } = this.page.state
    if (idea) this.services.analytics.logAnalyticsEvent(name, propertiesOf(idea))
  }
}
