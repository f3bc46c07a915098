import { route } from '../../../core/navigation/route'
import { isPageShown, onPageShown } from '../../../core/navigation/tab-shown'
import { clearNotifications } from '../../../platform/notifications'
import { NewsBloc } from './news-bloc'
import { NewsPage } from './news-page'

declare module '../../../core/navigation/route' {
  interface PageArguments {
    '/likeScreen': object
  }
}

export const newsRoute = route('/likeScreen', {
  open: (services) => {
    const { navigator, status, analytics } = services
    const news = new NewsBloc(services, clearNotifications)
    analytics.logAnalyticsEvent('likes_list_shown')
    news.onClose(
      onPageShown(navigator, '/likeScreen', () => void news.pageShown()),
      status.onForeground(() => isPageShown(navigator.state, '/likeScreen') && void news.pageShown()),
    )
    return { news, follows: services.follows }
  },
  page: NewsPage,
})
