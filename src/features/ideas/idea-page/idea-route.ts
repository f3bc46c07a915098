import { route } from '../../../core/navigation/route'
import type { IdeaArguments } from '..'
import { IdeaPageBloc, type IdeaPageServices } from './idea-page-bloc'
import { IdeaPage } from './idea-page'

export const ideaRoute = route('/ideaDetail', {
  open: (services: IdeaPageServices, args: IdeaArguments) => {
    const page = new IdeaPageBloc(services, args)
    void page.load()
    return { page }
  },
  page: IdeaPage,
})
