import { route } from '../../../core/navigation/route'
import { IdeasSearchBloc } from './search-bloc'
import { IdeasSearchPage } from './search-page'

declare module '../../../core/navigation/route' {
  interface PageArguments {
    '/ideasSearch': {
      /** For adding sets to the user's own: finds nothing else. */
      setsOnly?: boolean
    }
  }
}

export const ideasSearchRoute = route('/ideasSearch', {
  open: (services, { setsOnly = false }) => ({
    search: new IdeasSearchBloc(services, setsOnly),
  }),
  page: IdeasSearchPage,
})
