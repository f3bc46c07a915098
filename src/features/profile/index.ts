export { UserProfileBloc, type UserProfileState } from './profile-bloc'
