import { type PageArguments, route } from '../../../core/navigation/route'
import { useNavigator } from '../../../core/navigation/navigator'
import { AppImage, RoundIconButton, Zoomable } from '../../../design-system'
import { useText } from '../../../l10n'
import styles from './full-photo.module.css'

declare module '../../../core/navigation/route' {
  interface PageArguments {
    '/photoFullScreen': { imageUrl: string; name: string }
  }
}

export const fullPhotoRoute = route('/photoFullScreen', { open: () => ({}), page: FullPhoto })

function FullPhoto({ args: { imageUrl, name } }: { args: PageArguments['/photoFullScreen'] }) {
  const t = useText()
  const navigator = useNavigator()
  return (
    <div className={styles.page}>
      <Zoomable>
        <div className={styles.place}>
          <AppImage src={imageUrl} alt={name} fit="cover" placeholder className={styles.photo} />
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
