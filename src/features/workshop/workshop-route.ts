import { route } from '../../core/navigation/route'
import { WorkshopBloc, type WorkshopServices } from './workshop-bloc'
import { WorkshopPage } from './workshop-page'

declare module '../../core/navigation/route' {
  interface PageArguments {
    '/workshop': object
  }
}

export const workshopRoute = route('/workshop', {
  open: (services: WorkshopServices) => ({ workshop: new WorkshopBloc(services) }),
  page: WorkshopPage,
})
