import type { IdeaItem } from '../../../core/models/idea'
import { LoadedBloc } from '../../../core/loaded-bloc'
import { PagedListBloc } from '../../../core/paged-list-bloc'
import type { PickServices } from '../../../core/services'
import { onChange, StateHolder } from '../../../core/state-holder'
import { type CatalogTheme, fetchCatalogThemes, searchIdeas } from './api'
import { ideaProperties } from '../idea-properties'

interface IdeasSearchState {
  readonly query: string
}

type Services = PickServices<'api' | 'events' | 'analytics'>

/** Idle time after typing before the search starts. */
const searchDebounceMs = 500
/** Time after which the first results count as viewed. */
const viewedAfterMs = 5000

/** Searches ideas by name. `setsOnly`: finds only official sets. */
export class IdeasSearchBloc extends StateHolder<IdeasSearchState> {
  readonly results: PagedListBloc<IdeaItem>
  /** Themes of official sets, shown until the user types something; null unless `setsOnly` is true. */
  readonly themes: LoadedBloc<readonly CatalogTheme[]> | null = null
  #viewedTimer: ReturnType<typeof setTimeout> | undefined

  constructor(
    private readonly services: Services,
    readonly setsOnly: boolean,
  ) {
    super({ query: '' })
    this.results = new PagedListBloc({
      load: (cursor) => searchIdeas(services.api, this.state.query, cursor, setsOnly),
      idOf: ({ id }) => id,
      events: services.events,
    })
    this.onClose(() => this.results.close())
    this.onClose(() => clearTimeout(this.#viewedTimer))
    this.onClose(
      onChange(
        this.results,
        ({ status, page }) => `${page} ${status}`,
        () => this.#resultsChanged(),
      ),
    )
    if (!setsOnly) return
    const themes = new LoadedBloc(services.events, () => fetchCatalogThemes(services.api))
    this.themes = themes
    this.onClose(() => themes.close())
  }

  queryChanged(query: string): void {
    this.emit({ query })
    if (query.trim()) void this.results.restart(searchDebounceMs)
    else this.results.clear()
  }

  ideaTapped(idea: IdeaItem): void {
    this.services.analytics.logAnalyticsEvent('idea_tapped', { ...ideaProperties(idea), source: 'search' })
  }

  #resultsChanged(): void {
    const { page, status, totalCount } = this.results.state
    if (page !== 'first') return
    clearTimeout(this.#viewedTimer)
    if (status !== 'success') return
    const properties = { input: this.state.query, ideas_count: totalCount }
    this.#viewedTimer = setTimeout(
      () => this.services.analytics.logAnalyticsEvent('ideas_search_result_shown', properties),
      viewedAfterMs,
    )
  }
}
