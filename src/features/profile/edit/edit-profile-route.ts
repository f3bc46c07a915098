import { route } from '../../../core/navigation/route'
import { EditProfilePage } from './edit-profile-page'

export const editProfileRoute = route('/profileEditScreen', {
  open: ({ profile }) => {
    profile.usernameShown()
    return { profile }
  },
  page: EditProfilePage,
})
