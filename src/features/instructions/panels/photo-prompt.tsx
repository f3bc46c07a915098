import { AppImage, Icon, Mascot, Pressable, TextButton } from '../../../design-system'
import { useText } from '../../../l10n'
import type { BuildPhoto } from '../use-build-photo'
import styles from './photo-prompt.module.css'

interface PhotoCallProps {
  photo: BuildPhoto
}

interface PhotoBannerProps extends PhotoCallProps {
  isShown: boolean
  /** The build is done: this is the next step. */
  isNext: boolean
}

/** Comes in above the bar when the build is nearly done. */
export function PhotoBanner({ isShown, isNext, photo }: PhotoBannerProps) {
  const t = useText()
  return (
    <div className={styles.banner} data-shown={isShown || undefined} data-next={isNext || undefined}>
      {isShown && (
        <Pressable className={styles.call} onClick={photo.onTap}>
          <Mascot key={String(isNext)} size={36} idleClip="joy" />
          {t(photo.imageUrl ? 'Show friends what you’ve built!' : 'Done? Take a photo of it!')}
        </Pressable>
      )}
    </div>
  )
}

/** In the bar, at any time. */
export function PhotoButton({ photo }: PhotoCallProps) {
  const t = useText()
  if (!photo.imageUrl)
    return (
      <TextButton data-testid="builderTakePhotoButton" onClick={photo.onTap}>
        {t('Photo')}
      </TextButton>
    )
  return (
    <Pressable className={styles.photo} aria-label={t('Share')} onClick={photo.onTap}>
      <AppImage src={photo.imageUrl} alt="" width={28} height={28} />
      <Icon name="share-m" size={24} />
    </Pressable>
  )
}
