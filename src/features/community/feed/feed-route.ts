import { route } from '../../../core/navigation/route'
import type { Use } from '../../../core/services'
import { onChange } from '../../../core/state-holder'
import type { PostServices } from '../post/post-actions'
import { FeedBloc } from './feed-bloc'
import { FeedPage } from './feed-page'

type FeedServices = PostServices & Use<'analytics' | 'remoteConfig' | 'navigator' | 'likes' | 'follows'>

export const feedRoute = route('/feed', {
  open: (services: FeedServices) => {
    const { navigator, likes, follows } = services
    const feed = new FeedBloc(services)
    const isShown = () => navigator.state.tab === 'network'
    if (isShown()) feed.tabShown()
    else void feed.countUnviewed()
    feed.onClose(onChange(navigator, isShown, (now) => now && feed.tabShown()))
    return { feed, likes, follows }
  },
  page: FeedPage,
})
