import type { LoadedBloc } from '../../../core/loaded-bloc'
import type { PuzzleCollection, PuzzleItem } from '../../../core/models/puzzle'
import { useNavigator } from '../../../core/navigation/navigator'
import { useStateOf } from '../../../core/use-state-of'
import { Bitmap, Icon } from '../../../design-system'
import { type CraftPhotoBloc, PhotoPage } from '../../photo'
import { Reveal } from './reveal'
import styles from './reveal.module.css'

interface PuzzlePhotoPageProps {
  photo: CraftPhotoBloc<PuzzleItem>
  album: LoadedBloc<PuzzleCollection>
}

export function PuzzlePhotoPage({ photo, album }: PuzzlePhotoPageProps) {
  const navigator = useNavigator()
  const { posted, still, quarterTurns } = useStateOf(photo)
  const loadedAlbum = useStateOf(album, ({ data }) => data)
  if (posted?.saved)
    return (
      <Reveal
        photo={still && <Bitmap picture={still} style={{ rotate: `${quarterTurns * -90}deg` }} />}
        puzzle={posted.saved}
        album={loadedAlbum}
        onDone={() => navigator.pop()}
      />
    )
  return (
    <PhotoPage
      photo={photo}
      target={
        <span className={styles.secret}>
          <Icon name="puzzle-tab-selected" size={48} />
        </span>
      }
      texts={{
        aim: 'Your build',
        taken: 'Marvelous build',
        posting: 'Submitting…',
        gone: 'This puzzle is no longer here',
      }}
      submitLabel="Submit"
      privacyNotice="Only you can see it"
      onClose={() => navigator.pop()}
    />
  )
}
