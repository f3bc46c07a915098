import { type Text, useText } from '../../l10n'
import type { CameraProblem } from '../../platform/camera'
import { PrimaryButton } from '../buttons/primary-button'
import { TextButton } from '../buttons/text-button'
import styles from './camera-error-state.module.css'

type Problem = CameraProblem | 'photo'

interface CameraErrorStateProps {
  /** `photo`: the selected photo can't be read. */
  problem: Problem
  subject?: 'bricks' | 'build'
  /** Called when the camera should be opened again. */
  onRetry: () => void
  onPickFromGallery: () => void
}

export const cameraErrorTexts: Record<Problem, readonly [title: Text, advice: Text]> = {
  denied: [
    'Camera access required',
    'Allow the camera for this page in your browser’s settings, then try again',
  ],
  missing: ['No camera found', 'Choose a photo of your bricks instead'],
  busy: ['The camera is busy', 'Another app may be using it. Close it and try again'],
  photo: ['This photo can’t be opened', 'Choose another one or take a new photo'],
}

/**
 * Covers the camera preview with the reason why there is no picture, and lets the user retry or choose a
 * photo.
 */
export function CameraErrorState({
  problem,
  subject = 'bricks',
  onRetry,
  onPickFromGallery,
}: CameraErrorStateProps) {
  const t = useText()
  const [title, defaultAdvice] = cameraErrorTexts[problem]
  const advice =
    problem === 'missing' && subject === 'build' ? 'Choose a photo of your build instead' : defaultAdvice
  const retryLabel = t(problem === 'photo' ? 'Take photo' : 'Try again')
  const pickLabel = t('Choose from library')
  const isPhotoFirst = problem === 'missing' || problem === 'photo'
  return (
    <div className={styles.error} role="alert">
      <p className={`${styles.title} medium-23`}>{t(title)}</p>
      <p className={`${styles.advice} regular-16`}>{t(advice)}</p>
      <PrimaryButton size="m" tone="ink" onClick={isPhotoFirst ? onPickFromGallery : onRetry}>
        {isPhotoFirst ? pickLabel : retryLabel}
      </PrimaryButton>
      <TextButton onClick={isPhotoFirst ? onRetry : onPickFromGallery}>
        {isPhotoFirst ? retryLabel : pickLabel}
      </TextButton>
    </div>
  )
}
