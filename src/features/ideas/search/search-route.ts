import { route } from '../../../core/navigation/route'
import { IdeasSearchBloc, type IdeasSearchServices } from './search-bloc'
import { IdeasSearchPage } from './search-page'

export const ideasSearchRoute = route('/ideasSearch', {
  open: (services: IdeasSearchServices, { setsOnly = false }) => ({
    search: new IdeasSearchBloc(services, setsOnly),
  }),
  page: IdeasSearchPage,
})
