import { route } from '../../core/navigation/route'
import { onTabShown } from '../../core/navigation/tab-shown'
import { WorkshopBloc } from './workshop-bloc'
import { WorkshopPage } from './workshop-page'

declare module '../../core/navigation/route' {
  interface PageArguments {
    '/workshop': object
  }
}

export const workshopRoute = route('/workshop', {
  open: (services) => {
    const workshop = new WorkshopBloc(services)
    workshop.onClose(onTabShown(services.navigator, 'workshop', () => workshop.tabShown()))
    return { workshop, userParts: services.userParts }
  },
  page: WorkshopPage,
})
