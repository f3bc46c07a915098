import { LoadedBloc } from '../../../core/loaded-bloc'
import { route } from '../../../core/navigation/route'
import { fetchLeaderboard } from './leaderboard'
import { LeaderboardPage } from './leaderboard-page'

declare module '../../../core/navigation/route' {
  interface PageArguments {
    '/leaderboard': object
  }
}

const topCount = 50

export const leaderboardRoute = route('/leaderboard', {
  open: (services) => {
    const { events, analytics } = services
    const board = new LoadedBloc(events, () => fetchLeaderboard(services, topCount))
    board.onClose(
      board.on('status', (status) => {
        if (status !== 'success') return
        const ownEntry = board.state.data?.rivals.find(({ user }) => user.isCurrentUser)
        analytics.logAnalyticsEvent('leaderboard_shown', {
          parts_count: ownEntry?.currentParts ?? 0,
          ranking: ownEntry?.rank ?? 0,
        })
      }),
    )
    board.onClose(
      events.on('UserHidden', () => void board.load()),
      events.on('ProfileChanged', () => void board.revalidate()),
      events.on('PartsChanged', () => void board.revalidate()),
      services.status.onForeground(() => void board.revalidate()),
    )
    return { board, userParts: services.userParts }
  },
  page: LeaderboardPage,
})
