import { route } from '../../../core/navigation/route'
import type { Use } from '../../../core/services'
import { clearNotifications } from '../../../platform/notifications'
import { NewsBloc } from './news-bloc'
import { NewsPage } from './news-page'

export const newsRoute = route('/likeScreen', {
  open: (services: Use<'api' | 'events' | 'preferences' | 'analytics' | 'follows'>) => {
    const news = new NewsBloc(services, clearNotifications)
    void news.shown()
    return { news, follows: services.follows }
  },
  page: NewsPage,
})
