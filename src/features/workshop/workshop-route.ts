import { route } from '../../core/navigation/route'
import { onTabShown } from '../../core/navigation/tab-shown'
import { onChange } from '../../core/state-holder'
import { WorkshopBloc } from './workshop-bloc'
import { WorkshopPage } from './workshop-page'

declare module '../../core/navigation/route' {
  interface PageArguments {
    '/workshop': object
  }
}

export const workshopRoute = route('/workshop', {
  open: (services) => {
    const { navigator, settings } = services
    const isFirstRunOver = () => settings.state.onboardingFinished
    const workshop = new WorkshopBloc(services, () => navigator.state.tab === 'workshop' && isFirstRunOver())
    workshop.onClose(onTabShown(navigator, 'workshop', () => workshop.shown()))
    workshop.onClose(onChange(settings, isFirstRunOver, () => workshop.shown()))
    return { workshop, userParts: services.userParts }
  },
  page: WorkshopPage,
})
