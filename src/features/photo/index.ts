export { deleteCraft } from './delete-craft'
export { OwnPhotoBloc } from './own-photo-bloc'
export { CraftPhotoBloc } from './photo-bloc'
export { PhotoPage } from './photo-page'
export { PublicSoonNotice } from './public-soon-notice'
export { pendingPhotos } from './pending-photos'

declare module '../../core/events' {
  interface AppEvents {
    /** Sent after the user has posted or deleted a photo. */
    UserCraftsChanged: { isDeleted?: true }
  }
}
