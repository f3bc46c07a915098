import { route } from '../../../core/navigation/route'
import { isFirstPageShown, onTabShown } from '../../../core/navigation/tab-shown'
import { FeedBloc } from './feed-bloc'
import { FeedPage } from './feed-page'

declare module '../../../core/navigation/route' {
  interface PageArguments {
    '/feed': object
  }
}

/** How often the visible feed checks for new notifications. */
const newsPollIntervalMs = 30_000

export const feedRoute = route('/feed', {
  open: (services) => {
    const { navigator, status, likes, follows } = services
    const feed = new FeedBloc(services)
    const isFeedVisible = () => isFirstPageShown(navigator.state, 'network')
    if (!isFeedVisible()) void feed.countUnviewed()
    feed.onClose(onTabShown(navigator, 'network', () => feed.tabShown()))
    const isAppVisible = () => status.state.visibility === 'foreground'
    const revalidate = () =>
      navigator.state.tab === 'network' ? feed.checkOtherDevices() : feed.countUnviewed()
    feed.onClose(status.onForeground(() => void revalidate()))
    const timer = setInterval(
      () => isFeedVisible() && isAppVisible() && void feed.countUnviewed(),
      newsPollIntervalMs,
    )
    feed.onClose(() => clearInterval(timer))
    return { feed, likes, follows }
  },
  page: FeedPage,
})
