import { route } from '../../core/navigation/route'
import { WorkshopBloc, type WorkshopServices } from './workshop-bloc'
import { WorkshopPage } from './workshop-page'

export const workshopRoute = route('/workshop', {
  open: (services: WorkshopServices) => ({ workshop: new WorkshopBloc(services) }),
  page: WorkshopPage,
})
