import { route } from '../../../core/navigation/route'
import type { IdeaPhotosArguments } from '..'
import { IdeaPhotosBloc, type IdeaPhotosServices } from './idea-photos-bloc'
import { IdeaPhotosPage } from './idea-photos-page'

export const ideaPhotosRoute = route('/ideas_crafts_screen', {
  open: (services: IdeaPhotosServices, args: IdeaPhotosArguments) => {
    const page = new IdeaPhotosBloc(services, args)
    void page.load()
    return { page }
  },
  page: IdeaPhotosPage,
})
