import { onChange } from '../../../core/state-holder'
import type { SoundFeedbackService } from '../../../platform/sound-feedback'
import type { ScanCameraBloc } from '../camera/scan-camera-bloc'
import type { ScannerBloc } from './scanner-bloc'
import { hasFailed, isFinishingReveal } from './scanner-state'

/** Lets a scan be heard: a hum from the first shot, another while parts light up, and how it ended. */
export function playScanSounds(
  sounds: SoundFeedbackService,
  scanner: ScannerBloc,
  camera: ScanCameraBloc,
): void {
  sounds.preload('viewfinder-layer-1', 'scanning-started', 'scanning-process', 'scanning-finished')
  sounds.preload('scanning-result-good', 'scanning-result-bad')
  const stop = () => {
    sounds.stopAmbienceLoop()
    sounds.stopProcessingLoop()
  }
  const reactions = [
    onChange(
      camera,
      ({ status }) => status === 'captureInProgress',
      (isTaken) => isTaken && sounds.startAmbienceLoop('viewfinder-layer-1'),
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
      (isWaiting) => isWaiting && sounds.playSoundEffect('scanning-finished'),
    ),
    onChange(scanner, hasFailed, (isOver) => isOver && stop()),
    onChange(
      scanner,
      ({ status }) => status === 'finish',
      (isFinished) => {
        if (!isFinished) return
        stop()
        sounds.playSoundEffect(scanner.state.quality.isGood ? 'scanning-result-good' : 'scanning-result-bad')
      },
    ),
    stop,
  ]
  for (const end of reactions) scanner.onClose(end)
}
