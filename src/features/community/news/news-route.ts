import { route } from '../../../core/navigation/route'
import { onTabShown } from '../../../core/navigation/tab-shown'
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
    const news = new NewsBloc(services, clearNotifications)
    news.onClose(onTabShown(services.navigator, 'network', () => void news.shown()))
    return { news, follows: services.follows }
  },
  page: NewsPage,
})
