import { route } from '../../../core/navigation/route'
import { IdeasSearchBloc } from './search-bloc'
import { IdeasSearchPage } from './search-page'

declare module '../../../core/navigation/route' {
  interface PageArguments {
    '/ideasSearch': {
      /** Finds only official sets, for users who want to add them to their own. */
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
