import { LoadedBloc } from '../../../core/loaded-bloc'
import { useNavigator } from '../../../core/navigation/navigator'
import { type PageArguments, route } from '../../../core/navigation/route'
import { useStateOf } from '../../../core/use-state-of'
import { AppImage, RoundIconButton, Zoomable } from '../../../design-system'
import { useText } from '../../../l10n'
import styles from './full-photo.module.css'
import { fetchPost } from './posts-api'

declare module '../../../core/navigation/route' {
  interface PageArguments {
    '/photoFullScreen': {
      postId: string
      /** URL of a smaller version, shown until the large photo has loaded. */
      imageUrl: string
      name: string
    }
  }
}

/** Large enough to make out single bricks. */
const fullWidthPx = 2048

export const fullPhotoRoute = route('/photoFullScreen', {
  open: ({ api, events }, { postId }) => ({
    largePhoto: new LoadedBloc(
      events,
      async () => (await fetchPost(api, postId, fullWidthPx))?.imageUrl ?? null,
    ),
  }),
  page: FullPhoto,
})

interface FullPhotoProps {
  largePhoto: LoadedBloc<string | null>
  args: PageArguments['/photoFullScreen']
}

function FullPhoto({ largePhoto, args: { imageUrl, name } }: FullPhotoProps) {
  const t = useText()
  const navigator = useNavigator()
  const largeUrl = useStateOf(largePhoto, ({ data }) => data)
  return (
    <div className={styles.page}>
      <Zoomable>
        <div className={styles.screen}>
          <div className={styles.photo}>
            <AppImage src={imageUrl} alt={name} fit="cover" placeholder />
            {largeUrl && <AppImage src={largeUrl} alt="" fit="cover" />}
          </div>
        </div>
      </Zoomable>
      <RoundIconButton
        icon="close-m"
        label={t('Close')}
        size="m"
        tone="white"
        className={styles.close}
        onClick={() => navigator.pop()}
      />
    </div>
  )
}
