import type { AnalyticsService } from '../../../core/analytics/analytics'
import type { Api } from '../../../core/api/api'
import type { AppEventBus } from '../../../core/events'
import type { IdeaItem } from '../../../core/models/idea'
import type { LoadStatus } from '../../../core/models/load-status'
import type { UserCraft } from '../../../core/models/user-craft'
import { PagedListBloc } from '../../../core/paging'
import { type AppConfig, webAddress } from '../../../core/settings/app-config'
import { StateHolder } from '../../../core/state-holder'
import type { SharedLink } from '../../share'
import type { IdeaPhotosArguments } from '..'
import { fetchIdea, fetchIdeaPhotos } from '../idea-page/api'
import { sharedIdea } from '../shared-idea'

export interface IdeaPhotosState {
  /** Of the idea; `unknown` when there is none, or no longer. */
  readonly status: LoadStatus | 'unknown'
  readonly idea: IdeaItem | null
}

export interface IdeaPhotosServices {
  readonly api: Api
  readonly events: AppEventBus
  readonly analytics: Pick<AnalyticsService, 'logAnalyticsEvent'>
  readonly config: AppConfig
}

/** The photos that users have taken of one idea. Whoever comes by a link brings its id only. */
export class IdeaPhotosBloc extends StateHolder<IdeaPhotosState> {
  readonly photos: PagedListBloc<UserCraft>
  readonly events: AppEventBus
  readonly #services: IdeaPhotosServices
  readonly #ideaId: string

  constructor(services: IdeaPhotosServices, { ideaId, idea }: IdeaPhotosArguments) {
    super({ status: idea ? 'success' : 'initial', idea: idea ?? null })
    const { api, events } = services
    this.#services = services
    this.#ideaId = ideaId
    this.events = events
    this.photos = new PagedListBloc({
      load: (cursor) => fetchIdeaPhotos(api, ideaId, cursor),
      idOf: (photo) => photo.id,
    })
    this.onClose(() => this.photos.close())
    this.onClose(events.on('ConnectionRestored', () => void this.retry()))
  }

  async load(): Promise<void> {
    await Promise.all([this.#loadIdea(), this.photos.loadMore()])
    const { idea } = this.state
    if (!idea || this.photos.state.status !== 'success') return
    this.#services.analytics.logAnalyticsEvent('all_photos_creation_shown', {
      idea_id: idea.id,
      idea_name: idea.name,
      idea_type: idea.kind,
      photo_creation_count: this.photos.state.totalCount,
    })
  }

  /** Asks again for what couldn't be had. */
  async retry(): Promise<void> {
    await Promise.all([this.state.status === 'error' && this.#loadIdea(), this.photos.retry()])
  }

  sharedLink(by: string): SharedLink | null {
    const { idea } = this.state
    return idea && sharedIdea(idea, by, webAddress(this.#services.config, 'ideas', this.#ideaId, 'photos'))
  }

  async #loadIdea(): Promise<void> {
    if (this.state.idea || this.state.status === 'loading') return
    this.emit({ status: 'loading' })
    try {
      const idea = await fetchIdea(this.#services.api, this.#ideaId)
      this.emit({ status: idea ? 'success' : 'unknown', idea })
    } catch {
      this.emit({ status: 'error' })
    }
  }
}
