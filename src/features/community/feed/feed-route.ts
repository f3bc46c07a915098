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
    const isTabSelected = () => navigator.state.tab === 'network'
    // Loads the number for the feed's badge in advance. `tabShown` loads it only once the user selects this
    // tab.
    if (!isTabSelected()) void feed.countUnviewed()
    feed.onClose(onTabShown(navigator, 'network', () => feed.tabShown()))
    const revalidate = () => (isTabSelected() ? feed.checkOtherDevices() : feed.countUnviewed())
    feed.onClose(status.onForeground(() => void revalidate()))
    const isFeedVisible = () =>
      isFirstPageShown(navigator.state, 'network') && status.state.visibility === 'foreground'
    const timer = setInterval(() => isFeedVisible() && void feed.countUnviewed(), newsPollIntervalMs)
    feed.onClose(() => clearInterval(timer))
    return { feed, likes, follows }
  },
  page: FeedPage,
})
