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
      /** What the list knows that leads here: it is shown at once. */
      idea?: IdeaItem
      /** Opened from the user's own sets, to see and change what they own. */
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
