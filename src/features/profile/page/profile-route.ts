import { route } from '../../../core/navigation/route'
import { offerProfileCompletion } from '../edit/complete-profile-sheet'
import { ProfilePage } from './profile-page'
import { ProfilePageBloc } from './profile-page-bloc'

export const profileRoute = route('/userProfileScreen', {
  open: (services, args) => {
    const { profile, settings } = services
    const page = new ProfilePageBloc(services, args)
    if (page.isOwn) page.onClose(offerProfileCompletion(services))
    return { page, profile, settings }
  },
  page: ProfilePage,
})
