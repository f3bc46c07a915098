import { AppImage, Icon, Mascot, Pressable, TextButton } from '../../../design-system'
import { useText } from '../../../l10n'
import type { BuildPhoto } from '../use-build-photo'
import styles from './photo-prompt.module.css'

interface PhotoPromptProps {
  photo: BuildPhoto
}

interface PhotoBannerProps extends PhotoPromptProps {
  isShown: boolean
  /** Whether the build is finished, so that taking a photo is the next step. */
  isNextStep: boolean
}

/** Suggests taking a photo. Appears above the top bar when the build is nearly finished. */
export function PhotoBanner({ isShown, isNextStep, photo }: PhotoBannerProps) {
  const t = useText()
  return (
    <div className={styles.banner} data-shown={isShown || undefined} data-next-step={isNextStep || undefined}>
      {isShown && (
        <Pressable className={styles.callToAction} onClick={photo.onTap}>
          <Mascot key={String(isNextStep)} size={36} idleClip="joy" />
          {t(photo.imageUrl ? 'Show friends what you’ve built!' : 'Done? Take a photo of it!')}
        </Pressable>
      )}
    </div>
  )
}

/** Button in the top bar to take a photo of the build, or to share the one that was posted. */
export function PhotoButton({ photo }: PhotoPromptProps) {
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
