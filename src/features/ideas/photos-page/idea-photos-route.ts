import type { IdeaItem } from '../../../core/models/idea'
import { route } from '../../../core/navigation/route'
import { IdeaPhotosBloc } from './idea-photos-bloc'
import { IdeaPhotosPage } from './idea-photos-page'

declare module '../../../core/navigation/route' {
  interface PageArguments {
    '/ideas_crafts_screen': {
      ideaId: string
      /** Shown until the idea has loaded. Missing if the page was opened through a link. */
      idea?: IdeaItem
    }
  }
}

export const ideaPhotosRoute = route('/ideas_crafts_screen', {
  open: (services, args) => ({
    page: new IdeaPhotosBloc(services, args),
  }),
  page: IdeaPhotosPage,
})
