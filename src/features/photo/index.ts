export { OwnPhotoBloc } from './own-photo-bloc'
export { CraftPhotoBloc } from './photo-bloc'
export { PhotoPage } from './photo-page'
export { PublicSoonNotice } from './public-soon-notice'
export { pendingPhotos } from './pending-photos'

export { deleteCraft } from './delete-craft'

declare module '../../core/events' {
  interface AppEvents {
    /** The user has posted a photo, or deleted one. */
    UserCraftsChanged: { isDeleted?: true }
  }
}
