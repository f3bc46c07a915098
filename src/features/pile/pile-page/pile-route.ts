import { route } from '../../../core/navigation/route'
import { PilePage } from './pile-page'
import { PilePageBloc } from './pile-page-bloc'

declare module '../../../core/navigation/route' {
  interface PageArguments {
    /** The bricks of one scan. `scanId`: id of a pocket; omitted for the quick-play scan. */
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
