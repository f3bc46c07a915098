import { route } from '../../../core/navigation/route'
import { onTabShown } from '../../../core/navigation/tab-shown'
import { PuzzlesFeedBloc } from './feed-bloc'
import { PuzzlesFeedPage } from './feed-page'

declare module '../../../core/navigation/route' {
  interface PageArguments {
    '/puzzlesScreen': object
  }
}

export const puzzlesFeedRoute = route('/puzzlesScreen', {
  open: (services) => {
    const { navigator, status, userParts } = services
    const feed = new PuzzlesFeedBloc(services)
    feed.onClose(
      onTabShown(navigator, 'puzzles', () => {
        feed.tabShown()
        feed.checkOtherDevices()
      }),
    )
    feed.onClose(status.onForeground(() => feed.checkOtherDevices()))
    return { feed, userParts }
  },
  page: PuzzlesFeedPage,
})
