import { route } from '../../../core/navigation/route'
import { FollowListsBloc } from './follow-lists-bloc'
import { FollowListsPage } from './follow-lists-page'
import type { FollowListKind } from './people-api'

declare module '../../../core/navigation/route' {
  interface PageArguments {
    '/followingScreen': {
      userId: string
      username: string
      /** The tab that is selected at first. */
      kind: FollowListKind
    }
  }
}

export const followListsRoute = route('/followingScreen', {
  open: (services, args) => ({ page: new FollowListsBloc(services, args), follows: services.follows }),
  page: FollowListsPage,
})
