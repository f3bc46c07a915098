import { route } from '../../../core/navigation/route'
import type { FollowListsArguments } from '..'
import type { FollowCountsServices } from './follow-counts-bloc'
import { FollowListsBloc } from './follow-lists-bloc'
import { FollowListsPage } from './follow-lists-page'

export const followListsRoute = route('/followingScreen', {
  open: (services: FollowCountsServices, args: FollowListsArguments) => ({
    page: new FollowListsBloc(services, args),
    follows: services.follows,
  }),
  page: FollowListsPage,
})
