import { route } from '../../../core/navigation/route'
import { PocketsIntroPage } from './pockets-intro-page'

declare module '../../../core/navigation/route' {
  interface PageArguments {
    '/pomHowTo': object
  }
}

export const pocketsIntroRoute = route('/pomHowTo', { open: () => ({}), page: PocketsIntroPage })
