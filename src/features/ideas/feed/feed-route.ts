import { route } from '../../../core/navigation/route'
import { onTabShown } from '../../../core/navigation/tab-shown'
import { IdeasFeedBloc } from './feed-bloc'
import { IdeasFeedPage } from './feed-page'

declare module '../../../core/navigation/route' {
  interface PageArguments {
    '/ideas_feed': object
  }
}

export const ideasFeedRoute = route('/ideas_feed', {
  open: (services) => {
    const { navigator, userParts, savedIdeas: saved } = services
    const feed = new IdeasFeedBloc(services)
    feed.onClose(onTabShown(navigator, 'ideas', () => feed.analytics.tabShown()))
    return { feed, userParts, saved }
  },
  page: IdeasFeedPage,
})
