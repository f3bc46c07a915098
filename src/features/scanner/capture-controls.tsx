import type { ScanCameraBloc } from './scan-camera-bloc'
import type { ScannerBloc } from './scanner-bloc'

export interface CaptureControlsProps {
  scanner: ScannerBloc
  camera: ScanCameraBloc
  onStartScanning: () => void
  onPickFromGallery: () => void
  onRetake: () => void
  onContinue: () => void
}

/** Shutter and gallery, then the spinner with the eyes, then retake and continue. */
export function CaptureControls(_props: CaptureControlsProps) {
  return null
}
