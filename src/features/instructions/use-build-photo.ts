import { useNavigator } from '../../core/navigation/navigator'
import { useStateOf } from '../../core/use-state-of'
import type { OwnPhotoBloc } from '../photo'
import { fetchPostPhoto, openPictureShareSheet } from '../share'
import type { InstructionsBloc } from './instructions-bloc'

export interface BuildPhoto {
  /** Empty until the user has posted a photo. */
  readonly imageUrl: string
  /** Takes a photo, or shares the one that was posted. */
  readonly onTap: () => void
}

/** Returns the user's photo of the finished build. */
export function useBuildPhoto(instructions: InstructionsBloc, ownPhoto: OwnPhotoBloc): BuildPhoto {
  const navigator = useNavigator()
  const posted = useStateOf(ownPhoto, ({ data }) => data)

  const onTap = () => {
    const { state, analytics } = instructions
    const { idea } = state
    if (!idea) return
    const { id: ideaId, name: ideaName, imageUrl: ideaImageUrl } = idea
    if (!posted) {
      analytics.photoTapped(state)
      const args = { ideaId, ideaName, ideaImageUrl, report: analytics.photoProperties(state) }
      void navigator.push('/takeCraftPhotoScreen', args)
      return
    }
    analytics.photoShared(state)
    const { craft, link } = posted
    const { api, events } = ownPhoto.services
    const loadPhoto = () => fetchPostPhoto(api, craft.id)
    void openPictureShareSheet({ loadPhoto, events, title: ideaName, ideaImageUrl, link })
  }
  return { imageUrl: posted?.craft.imageUrl ?? '', onTap }
}
