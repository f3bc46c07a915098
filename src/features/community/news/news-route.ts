import { route } from '../../../core/navigation/route'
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
    void news.shown()
    return { news, follows: services.follows }
  },
  page: NewsPage,
})
