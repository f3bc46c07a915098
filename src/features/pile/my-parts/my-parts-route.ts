import { route } from '../../../core/navigation/route'
import { MyPartsBloc } from './my-parts-bloc'
import { MyPartsPage } from './my-parts-page'

declare module '../../../core/navigation/route' {
  interface PageArguments {
    /** The parts from all pockets. */
    '/workshopParts': object
  }
}

export const myPartsRoute = route('/workshopParts', {
  open: (services) => ({ parts: new MyPartsBloc(services) }),
  page: MyPartsPage,
})
