import { route } from '../../../core/navigation/route'
import { PocketsBloc } from './pockets-bloc'
import { PocketsPage } from './pockets-page'

declare module '../../../core/navigation/route' {
  interface PageArguments {
    '/scansFeed': object
  }
}

export const pocketsRoute = route('/scansFeed', {
  open: (services) => ({ page: new PocketsBloc(services) }),
  page: PocketsPage,
})
