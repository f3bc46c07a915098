import type { AnalyticsSource } from '../../../core/analytics/source'
import type { IdeaItem } from '../../../core/models/idea'
import { route } from '../../../core/navigation/route'
import { IdeaPageBloc } from './idea-page-bloc'
import { IdeaPage } from './idea-page'

declare module '../../../core/navigation/route' {
  interface PageArguments {
    '/ideaDetail': {
      id: string
      source: AnalyticsSource
      /** The fields that the previous page already has, shown until the others have loaded. */
      idea?: IdeaItem
      /**
       * Whether the page was opened from a list of sets, where users see and change how many copies of a set
       * they own.
       */
      fromCollectionSets?: boolean
    }
  }
}

export const ideaRoute = route('/ideaDetail', {
  open: (services, args) => {
    const page = new IdeaPageBloc(services, args)
    page.onClose(services.status.onBackground(() => page.flushSetCount()))
    void page.load()
    return { page, userParts: services.userParts, saved: services.savedIdeas, follows: services.follows }
  },
  page: IdeaPage,
})
