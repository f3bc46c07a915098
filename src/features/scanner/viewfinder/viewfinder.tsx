import type { ScanCameraBloc } from '../scan-camera-bloc'
import type { ScannerBloc } from '../scanner-bloc'

export interface ViewfinderProps {
  scanner: ScannerBloc
  camera: ScanCameraBloc
  /** The frame has finished its way over the photo: parts may light up. */
  onRevealStart: () => void
  onPickFromGallery: () => void
}

/** Fills its place, which the page keeps at 3:4. */
export function Viewfinder(_props: ViewfinderProps) {
  return null
}
