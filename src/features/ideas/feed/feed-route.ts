import type { PageNavigator } from '../../../core/navigation/page-navigator'
import { route } from '../../../core/navigation/route'
import { onChange } from '../../../core/state-holder'
import { IdeasFeedBloc, type IdeasFeedServices } from './feed-bloc'
import { IdeasFeedPage } from './feed-page'

interface FeedRouteServices extends IdeasFeedServices {
  readonly navigator: PageNavigator
}

export const ideasFeedRoute = route('/ideas_feed', {
  open: (services: FeedRouteServices) => {
    const { navigator } = services
    const feed = new IdeasFeedBloc(services)
    const tabChanged = () => navigator.state.tab === 'ideas' && feed.tabShown()
    feed.onClose(onChange(navigator, ({ tab }) => tab, tabChanged))
    tabChanged()
    return { feed }
  },
  page: IdeasFeedPage,
})
