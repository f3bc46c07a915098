import type { LoadedBloc } from '../../core/loaded'
import { useNavigator } from '../../core/navigation/navigator'
import { useStateOf } from '../../core/use-state-of'
import type { PostedCraft } from '../photo'
import { openPictureShareSheet } from '../share'
import type { InstructionsBloc } from './instructions-bloc'

export interface BuildPhoto {
  /** Empty until the user has posted one. */
  readonly imageUrl: string
  /** Takes one; once there is one, it is shared. */
  readonly tapped: () => void
}

/** What the user has made of the instructions. */
export function useBuildPhoto(
  instructions: InstructionsBloc,
  ownPhoto: LoadedBloc<PostedCraft | null>,
): BuildPhoto {
  const navigator = useNavigator()
  const posted = useStateOf(ownPhoto, ({ data }) => data)

  const tapped = () => {
    const { state, report } = instructions
    const { idea } = state
    if (!idea) return
    const { id: ideaId, name: ideaName, imageUrl: ideaImageUrl } = idea
    if (!posted) {
      report.photoTapped(state)
      const args = { ideaId, ideaName, ideaImageUrl, report: report.ofPhoto(state) }
      void navigator.push('/takeCraftPhotoScreen', args)
      return
    }
    report.photoShared(state)
    const { craft, link } = posted
    void openPictureShareSheet({ photo: craft.imageUrl, title: ideaName, ideaImageUrl, link })
  }
  return { imageUrl: posted?.craft.imageUrl ?? '', tapped }
}
