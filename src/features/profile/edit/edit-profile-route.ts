import { route } from '../../../core/navigation/route'
import { EditProfileBloc } from './edit-profile-bloc'
import { EditProfilePage } from './edit-profile-page'

export const editProfileRoute = route('/profileEditScreen', {
  open: ({ profile }) => ({ edit: new EditProfileBloc(profile) }),
  page: EditProfilePage,
})
