import { useStateOf } from '../../../core/use-state-of'
import { Icon, Pressable, RoundIconButton, ShutterButton } from '../../../design-system'
import { useText } from '../../../l10n'
import styles from './capture-controls.module.css'
import type { ScanCameraBloc } from '../camera/scan-camera-bloc'
import { ScanButton } from './scan-button'
import type { ScannerBloc } from '../scan/scanner-bloc'
import { hasFailed, hasResults, isFinishingReveal, type ScannerState } from '../scan/scanner-state'

interface CaptureControlsProps {
  scanner: ScannerBloc
  camera: ScanCameraBloc
  onStartScanning: () => void
  onPickFromGallery: () => void
  onRetake: () => void
  onContinue: () => void
  /** Skips the animation. Called when the user taps the spinner, where the continue button is about to appear. */
  onSkip: () => void
}

/** Buttons of the current step: shutter and gallery, then a spinner, then retake and continue. */
export function CaptureControls({ scanner, camera, ...actions }: CaptureControlsProps) {
  const t = useText()
  const cameraStatus = useStateOf(camera, ({ status }) => status)
  const step = useStateOf(scanner, stepOf)
  const isFinishing = useStateOf(scanner, isFinishingReveal)
  const isGood = useStateOf(scanner, ({ quality }) => quality.isGood)
  const isSaving = useStateOf(scanner, ({ finishStatus }) => finishStatus === 'loading')
  const isPhotoTaken = cameraStatus === 'captureInProgress' || cameraStatus === 'captureSuccess'

  if (step === 'retake')
    return (
      <RoundIconButton
        icon="return-l"
        label={t('Retake photo')}
        className={`${styles.white} ${styles.appearing}`}
        onClick={actions.onRetake}
      />
    )
  if (step === 'continue')
    return (
      <div className={`${styles.row} ${styles.appearing}`}>
        <Pressable
          key="retake"
          className={styles.retake}
          aria-label={t('Retake photo')}
          disabled={isSaving}
          onClick={actions.onRetake}
        >
          <Icon name="return-l" size={24} />
        </Pressable>
        <RoundIconButton
          icon="checkmark-maxi-m"
          label={t('Continue')}
          tone="orange"
          className={isGood ? undefined : styles.lowQuality}
          isLoading={isSaving}
          data-testid="submitButton"
          onClick={actions.onContinue}
        />
      </div>
    )
  if (step === 'processing' || isPhotoTaken)
    return <ScanButton isFinishing={isFinishing} onTap={actions.onSkip} />
  return (
    <div className={styles.row}>
      <Pressable
        key="gallery"
        className={styles.gallery}
        aria-label={t('Choose from library')}
        onClick={actions.onPickFromGallery}
      >
        <Icon name="photo-library-L" size={32} />
      </Pressable>
      <ShutterButton
        label={t('Take photo')}
        disabled={cameraStatus !== 'ready'}
        onClick={actions.onStartScanning}
      />
    </div>
  )
}

function stepOf(state: ScannerState): 'shoot' | 'processing' | 'continue' | 'retake' {
  // A photo may wait for the network for minutes. Meanwhile the user can take another one instead.
  if (hasFailed(state) || state.isPhotoKept) return 'retake'
  if (state.status === 'finish') return hasResults(state) ? 'continue' : 'retake'
  return state.status === 'initial' ? 'shoot' : 'processing'
}
