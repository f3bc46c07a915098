import { route } from '../../../core/navigation/route'
import { PartPage } from './part-page'
import { type KnownPart, PartPageBloc } from './part-page-bloc'

interface PartArguments {
  partNumber: string
  /** Properties of the part that are already known, shown until its bricks have loaded. */
  part?: KnownPart
  /** Number of these bricks in all pockets, shown until the bricks have loaded. */
  count?: number
}

declare module '../../../core/navigation/route' {
  interface PageArguments {
    /** All bricks of one part, by pocket. */
    '/partScreen': PartArguments
  }
}

export const partRoute = route('/partScreen', {
  open: (services, { partNumber, part = { partNumber }, count }) => {
    const page = new PartPageBloc(services, part, count)
    void page.load()
    return { page }
  },
  page: PartPage,
})
