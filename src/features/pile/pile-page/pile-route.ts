import { route } from '../../../core/navigation/route'
import type { Use } from '../../../core/services'
import { partTools, type PartTools } from '../parts/part-tools'
import { PilePage } from './pile-page'
import { PilePageBloc } from './pile-page-bloc'

declare module '../../../core/navigation/route' {
  interface PageArguments {
    /** The saved pile of one pocket; without an id that of the quick-play scan. */
    '/scan': { scanId?: string }
  }
}

type Services = Use<'api' | 'events' | keyof PartTools>

export const pileRoute = route('/scan', {
  open: (services: Services, { scanId }: { scanId?: string }) => {
    const page = new PilePageBloc(services, scanId)
    void page.load()
    return { page, ...partTools(services) }
  },
  page: PilePage,
})
