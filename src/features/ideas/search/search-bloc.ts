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

/** Typing has paused when nothing came for so long. */
const searchDebounceMs = 500
/** Who looks at the first results for so long has seen them. */
const viewedAfterMs = 5000

/** Finds ideas by their names; with `setsOnly` official sets alone. */
export class IdeasSearchBloc extends StateHolder<IdeasSearchState> {
  readonly results: PagedListBloc<IdeaItem>
  /** Of official sets, to look through before anything is typed; only where sets are searched. */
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
