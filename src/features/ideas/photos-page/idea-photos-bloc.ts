import { LoadedBloc } from '../../../core/loaded-bloc'
import type { IdeaItem } from '../../../core/models/idea'
import type { UserCraft } from '../../../core/models/user-craft'
import type { PageArguments } from '../../../core/navigation/route'
import type { PagedListBloc } from '../../../core/paged-list-bloc'
import type { PickServices } from '../../../core/services'
import { webUrl } from '../../../core/settings/app-config'
import { createPostList } from '../../community'
import { fetchIdea, fetchIdeaPhotos } from '../idea-page/api'

/** All photos that users have taken of one idea. */
export class IdeaPhotosBloc extends LoadedBloc<IdeaItem> {
  readonly photos: PagedListBloc<UserCraft>
  /** Address of this page, for sharing. */
  readonly link: string

  constructor(
    { api, events, analytics, config }: PickServices<'api' | 'events' | 'analytics' | 'config'>,
    { ideaId, idea: initialIdea }: PageArguments['/ideas_crafts_screen'],
  ) {
    super(events, () => fetchIdea(api, ideaId), initialIdea)
    this.link = webUrl(config, 'ideas', ideaId, 'photos')
    this.photos = createPostList({ events }, (cursor) => fetchIdeaPhotos(api, ideaId, cursor))
    this.onClose(() => this.photos.close())
    this.onClose(events.on('UserCraftsChanged', () => void this.photos.refresh()))

    let isReported = false
    const reportOnceLoaded = () => {
      const idea = this.state.data
      if (isReported || !idea || this.photos.state.status !== 'success') return
      isReported = true
      analytics.logAnalyticsEvent('all_photos_creation_shown', {
        idea_id: idea.id,
        idea_name: idea.name,
        idea_type: idea.kind,
        photo_creation_count: this.photos.state.totalCount,
      })
    }
    this.onClose(this.subscribe(reportOnceLoaded))
    this.onClose(this.photos.subscribe(reportOnceLoaded))
    void this.photos.loadMore()
  }
}
