import { route } from '../../../core/navigation/route'
import { PilePage } from './pile-page'
import { PilePageBloc } from './pile-page-bloc'

declare module '../../../core/navigation/route' {
  interface PageArguments {
    /** The bricks of a pocket, or of the quick-play pile if `scanId` is missing. */
    '/scan': { scanId?: string }
  }
}

export const pileRoute = route('/scan', {
  open: (services, { scanId }) => {
    const page = new PilePageBloc(services, scanId)
    void page.load()
    return { page }
  },
  page: PilePage,
})
