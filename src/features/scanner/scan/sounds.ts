import { onChange } from '../../../core/state-holder'
import type { SoundFeedbackService } from '../../../platform/sound-feedback'
import type { ScanCameraBloc } from '../camera/scan-camera-bloc'
import type { ScannerBloc } from './scanner-bloc'
import { hasFailed, isFinishingReveal } from './scanner-state'

/**
 * Plays the sounds of a scan: a loop from the shot until the end, a second loop while bricks are revealed,
 * and a final sound for a good or bad result.
 */
export function playScanSounds(
  sounds: SoundFeedbackService,
  scanner: ScannerBloc,
  camera: ScanCameraBloc,
): void {
  sounds.preload('viewfinder-layer-1', 'scanning-started', 'scanning-process', 'scanning-finished')
  sounds.preload('scanning-result-good', 'scanning-result-bad')
  const stopLoops = () => {
    sounds.stopAmbienceLoop()
    sounds.stopProcessingLoop()
  }
  const cleanUps = [
    onChange(
      camera,
      ({ status }) => status === 'captureInProgress',
      (isTakingPhoto) => isTakingPhoto && sounds.startAmbienceLoop('viewfinder-layer-1'),
    ),
    onChange(
      scanner,
      (state) => state.isRevealStarted && state.status === 'processing' && !state.isRevealFinished,
      (isRevealing) => {
        if (!isRevealing) return sounds.stopProcessingLoop()
        sounds.playSoundEffect('scanning-started')
        sounds.startProcessingLoop()
      },
    ),
    onChange(
      scanner,
      isFinishingReveal,
      (isFinishing) => isFinishing && sounds.playSoundEffect('scanning-finished'),
    ),
    onChange(scanner, hasFailed, (isFailed) => isFailed && stopLoops()),
    onChange(
      scanner,
      ({ status }) => status === 'finish',
      (isFinished) => {
        if (!isFinished) return
        stopLoops()
        sounds.playSoundEffect(scanner.state.quality.isGood ? 'scanning-result-good' : 'scanning-result-bad')
      },
    ),
    stopLoops,
  ]
  for (const cleanUp of cleanUps) scanner.onClose(cleanUp)
}
