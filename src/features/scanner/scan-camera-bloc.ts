import { StateHolder } from '../../core/state-holder'
import type { Camera, CameraProblem } from '../../platform/camera'
import type { PreparedPhoto } from '../../platform/photo'
import type { ScanImageSource } from './scan-images'
import type { ScannerMode } from './scanner-bloc'

export type CameraStatus =
  | 'initial'
  | 'initializing'
  | 'ready'
  | 'captureInProgress'
  | 'captureSuccess'
  | 'failure'

export interface ScanCameraState {
  readonly status: CameraStatus
  /** Why there is no picture; `photo`: the chosen one can't be read. */
  readonly problem: CameraProblem | 'photo' | null
  /** Open, and perhaps not yet ready: `<video ref={(video) => camera.showIn(video)} />`, filling the frame. */
  readonly camera: Camera | null
  /** What was taken or chosen, cut to 3:4, from the shutter until the next photo. Draw it; never close it. */
  readonly still: ImageBitmap | null
  /** The same in full, ready to be sent. */
  readonly photo: PreparedPhoto | null
  readonly isDemo: boolean
  /** Chosen, not taken: nobody knows how the phone was held. */
  readonly isFromFile: boolean
  /** Goes up whenever the viewfinder is to flash white. */
  readonly flashes: number
  readonly showSingleHowTo: boolean
  readonly showPocketsHowTo: boolean
}

/** Gets the photo of a pile: from the camera, or from a file. */
export class ScanCameraBloc extends StateHolder<ScanCameraState> {
  constructor(readonly mode: ScannerMode) {
    super({
      status: 'initial',
      problem: null,
      camera: null,
      still: null,
      photo: null,
      isDemo: false,
      isFromFile: false,
      flashes: 0,
      showSingleHowTo: false,
      showPocketsHowTo: false,
    })
  }

  /** Also the way on after a failure. */
  async cameraStartRequested(): Promise<void> {}

  async photoCaptureRequested(): Promise<void> {}

  async scanImageChosen(_source: ScanImageSource): Promise<void> {}

  cameraDisposeRequested(): void {}

  shutterFlashed(): void {}

  singleHowToFlagSet(showSingleHowTo: boolean): void {
    this.emit({ showSingleHowTo })
  }

  pocketsHowToFlagSet(showPocketsHowTo: boolean): void {
    this.emit({ showPocketsHowTo })
  }
}
