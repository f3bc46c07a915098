import { route } from '../../../core/navigation/route'
import { onTabShown } from '../../../core/navigation/tab-shown'
import type { Use } from '../../../core/services'
import { IdeasFeedBloc, type IdeasFeedServices } from './feed-bloc'
import { IdeasFeedPage } from './feed-page'

export const ideasFeedRoute = route('/ideas_feed', {
  open: (services: IdeasFeedServices & Use<'navigator'>) => {
    const { navigator } = services
    const feed = new IdeasFeedBloc(services)
    feed.onClose(onTabShown(navigator, 'ideas', () => feed.tabShown()))
    return { feed }
  },
  page: IdeasFeedPage,
})
