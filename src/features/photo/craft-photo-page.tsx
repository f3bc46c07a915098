import { useNavigator } from '../../core/navigation/navigator'
import { useStateOf } from '../../core/use-state-of'
import { AppImage } from '../../design-system'
import type { PostedCraft } from './api'
import type { CraftPhotoArguments } from './craft-photo-route'
import type { CraftPhotoBloc } from './photo-bloc'
import { PhotoPage } from './photo-page'
import { PostedPhoto } from './posted-photo'

interface CraftPhotoPageProps {
  photo: CraftPhotoBloc<PostedCraft>
  args: CraftPhotoArguments
}

export function CraftPhotoPage({ photo, args: { ideaName, ideaImageUrl } }: CraftPhotoPageProps) {
  const navigator = useNavigator()
  const posted = useStateOf(photo, (state) => state.posted)
  if (posted)
    return (
      <PostedPhoto
        link={posted.saved?.link ?? null}
        photo={posted.photo}
        ideaName={ideaName}
        ideaImageUrl={ideaImageUrl}
        onRetake={() => photo.deletePostedPhoto()}
        onDone={() => navigator.pop(posted.saved?.craft)}
      />
    )
  return (
    <PhotoPage
      photo={photo}
      target={<AppImage src={ideaImageUrl} alt={ideaName} />}
      texts={{
        aim: 'What a build!',
        taken: 'Now, that’s the build!',
        posting: 'Posting...',
        gone: 'This idea is no longer here',
      }}
      submitLabel="Post"
      privacyNotice="Everyone will see it. Leave out faces and names"
      allowsUpload
      onClose={() => navigator.pop()}
    />
  )
}
