import { route } from '../../../core/navigation/route'
import type { Use } from '../../../core/services'
import { partTools, type PartTools } from '../parts/part-tools'
import { PartPage } from './part-page'
import { type KnownPart, PartPageBloc } from './part-page-bloc'

interface PartArguments {
  partNumber: string
  /** What is known of it shows at once. */
  part?: KnownPart
}

declare module '../../../core/navigation/route' {
  interface PageArguments {
    /** One part and all places where the user has it. */
    '/partScreen': PartArguments
  }
}

type Services = Use<'api' | 'events' | keyof PartTools>

export const partRoute = route('/partScreen', {
  open: (services: Services, { partNumber, part = { partNumber } }: PartArguments) => {
    const page = new PartPageBloc(services, part)
    void page.load()
    return { page, ...partTools(services) }
  },
  page: PartPage,
})
