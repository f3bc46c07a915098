import { route } from '../../../core/navigation/route'
import { PartPage } from './part-page'
import { type KnownPart, PartPageBloc } from './part-page-bloc'

interface PartArguments {
  partNumber: string
  /** What is known of it shows at once. */
  part?: KnownPart
  /** How many of it the user has, in all pockets. */
  count?: number
}

declare module '../../../core/navigation/route' {
  interface PageArguments {
    /** One part and all places where the user has it. */
    '/partScreen': PartArguments
  }
}

export const partRoute = route('/partScreen', {
  open: (services, { partNumber, part = { partNumber }, count }) => {
    const page = new PartPageBloc(services, part, count)
    page.onClose(services.status.onBackground(() => page.pile.flush()))
    void page.load()
    return { page }
  },
  page: PartPage,
})
