import { route } from '../../../core/navigation/route'
import { PuzzleLessons } from '../lessons/puzzle-lessons'
import { PuzzleScreenBloc } from './puzzle-bloc'
import { PuzzlePage } from './puzzle-page'

declare module '../../../core/navigation/route' {
  interface PageArguments {
    '/puzzleScreen': {
      id: string
      /** Whether the user has solved no puzzle yet. The mascot then explains each step. */
      isFirst?: boolean
    }
  }
}

export const puzzleRoute = route('/puzzleScreen', {
  open: (services, { id }) => {
    const game = new PuzzleScreenBloc(services, new PuzzleLessons(services), id)
    game.onClose(services.status.onBackground(() => game.flushProgress()))
    return { game, settings: services.settings }
  },
  page: PuzzlePage,
})
