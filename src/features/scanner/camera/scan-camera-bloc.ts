import type { Use } from '../../../core/services'
import { StateHolder } from '../../../core/state-holder'
import { flagPreference } from '../../../core/storage/preferences'
import { wait } from '../../../core/wait'
import { MotionToken } from '../../../design-system/tokens/motion-token'
import { type Camera, CameraError, type CameraProblem, openCamera } from '../../../platform/camera'
import { type AccelerometerReading, onScannerSensorEvent } from '../../../platform/motion-sensor'
import { type PreparedPhoto, preparePhoto, scanPhoto } from '../../../platform/photo'
import { readScanImage, type ScanImageSource } from './scan-images'
import type { ScannerMode } from '../scan/scanner-state'

/** A photo that is ready to be sent, and how it came about. */
export interface ScanPhoto extends PreparedPhoto {
  readonly isDemo: boolean
  /** Chosen, not taken. */
  readonly isFromFile: boolean
  /** How the phone was held; null when nobody knows. */
  readonly tilt: AccelerometerReading | null
}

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
  /**
   * `<video ref={(video) => camera.showIn(video)} />`, filling the frame. It is there before the camera is ready, and
   * stands still from the shutter until there is a `still`.
   */
  readonly camera: Camera | null
  /** What was taken or chosen, cut to 3:4, until the next photo. Draw it; never close it. */
  readonly still: ImageBitmap | null
  /** The same in full, ready to be sent. */
  readonly photo: ScanPhoto | null
  /** Goes up whenever the viewfinder is to flash white. */
  readonly flashes: number
  /** The user has yet to be told how to scan; the camera waits for it. */
  readonly needsHowTo: boolean
}

type Services = Use<'analytics' | 'preferences'>

const device = { openCamera, preparePhoto, onScannerSensorEvent, readScanImage }

/** Whoever scans in this way for the first time is told how. */
const howToSeen: Record<ScannerMode, ReturnType<typeof flagPreference>> = {
  single: flagPreference('scanFirstLaunchKey'),
  multiscan: flagPreference('pomScanFirstLaunchKey'),
}

/** In pixels: as sharp as the viewfinder is on any phone. */
const stillWidth = 1125

/** Gets the photo of a pile: from the camera, or from a file. */
export class ScanCameraBloc extends StateHolder<ScanCameraState> {
  readonly #services: Services
  readonly #device: typeof device
  /** Opening the camera, taking a photo, choosing one: the latest ends what came before. */
  readonly #newestStep = this.newest()
  #isSeen = true
  /** How the phone is held; null without a sensor. */
  #tilt: AccelerometerReading | null = null

  constructor(
    services: Services,
    readonly mode: ScannerMode,
    parts = device,
  ) {
    super({
      status: 'initial',
      problem: null,
      camera: null,
      still: null,
      photo: null,
      flashes: 0,
      needsHowTo: false,
    })
    this.#services = services
    this.#device = parts
    this.onClose(parts.onScannerSensorEvent((reading) => (this.#tilt = reading)))
    this.onClose(() => {
      this.state.camera?.close()
      this.state.still?.close()
    })
  }

  /** Explains how to scan, shows the given picture, or opens the camera. */
  async scannerOpened(forceHowTo = false, source?: ScanImageSource): Promise<void> {
    const { preferences } = this.#services
    if (source) return this.scanImageChosen(source)
    const seen = howToSeen[this.mode]
    if (preferences.get(seen) && !forceHowTo) return this.cameraStartRequested()
    preferences.set(seen, true)
    // The page is still on its way up.
    await wait(MotionToken.medium.duration)
    this.emit({ needsHowTo: true })
  }

  /** Also the way on after a failure. */
  async cameraStartRequested(): Promise<void> {
    if (this.isClosed) return
    const isNewest = this.#startStep('initializing')
    this.#releaseCamera()
    if (!this.#isSeen) return
    try {
      const camera = await this.#device.openCamera()
      if (!isNewest()) return camera.close()
      camera.onLost(() => this.state.camera === camera && this.#failed('busy'))
      this.emit({ camera })
      await camera.firstPicture
      if (isNewest()) this.emit({ status: 'ready' })
    } catch (error) {
      if (isNewest()) this.#failed(problemOf(error))
    }
  }

  async photoCaptureRequested(): Promise<void> {
    const { camera, status } = this.state
    if (status !== 'ready' || !camera) return
    const tilt = this.#tilt
    const isNewest = this.#startStep('captureInProgress')
    try {
      const photo = await this.#prepare(await camera.takePhoto(), isNewest)
      if (isNewest()) this.#submit({ ...photo, tilt, isDemo: false, isFromFile: false })
    } catch (error) {
      if (!isNewest()) return
      this.#services.analytics.logAnalyticsEvent('camera_captured_error', { error: String(error) })
      this.#failed(problemOf(error))
    }
  }

  async scanImageChosen(source: ScanImageSource): Promise<void> {
    const isNewest = this.#startStep('captureInProgress')
    try {
      const photo = await this.#prepare(await this.#device.readScanImage(source), isNewest)
      if (isNewest())
        this.#submit({ ...photo, tilt: null, isDemo: source.kind === 'demoImage', isFromFile: true })
    } catch {
      if (isNewest()) this.#failed('photo')
    }
  }

  /** Shows a photo that has been scanned already. */
  async photoRestored(photo: Blob): Promise<void> {
    const isNewest = this.#startStep('captureSuccess')
    try {
      const still = await createImageBitmap(photo, { resizeWidth: stillWidth })
      if (isNewest()) this.emit({ still })
      else still.close()
    } catch {
      if (isNewest()) this.#failed('photo')
    }
  }

  /** While nobody looks, others may have the camera. */
  seenChanged(isSeen: boolean): void {
    if (isSeen === this.#isSeen) return
    this.#isSeen = isSeen
    const { status, problem } = this.state
    const isOpen = status === 'initializing' || status === 'ready'
    // Whoever comes back may have allowed the camera, or closed what held it.
    if (isOpen || (isSeen && problem && problem !== 'photo')) void this.cameraStartRequested()
  }

  shutterFlashed(): void {
    this.emit({ flashes: this.state.flashes + 1 })
  }

  howToShown(): void {
    this.emit({ needsHowTo: false })
  }

  #startStep(status: CameraStatus): () => boolean {
    const { still } = this.state
    this.emit({ status, problem: null, still: null, photo: null })
    still?.close()
    return this.#newestStep()
  }

  /** The picture is shown long before it is ready to be sent. */
  #prepare(picture: Blob | ImageBitmap, isNewest: () => boolean): Promise<PreparedPhoto> {
    const show = (still: ImageBitmap) => {
      if (!isNewest()) return still.close()
      this.emit({ still })
      this.#releaseCamera()
    }
    return this.#device.preparePhoto(picture, scanPhoto, { width: stillWidth, show })
  }

  #submit(photo: ScanPhoto): void {
    this.emit({ status: 'captureSuccess', photo })
  }

  #failed(problem: ScanCameraState['problem']): void {
    this.#startStep('failure')
    this.#releaseCamera()
    this.emit({ problem })
  }

  #releaseCamera(): void {
    const { camera } = this.state
    this.emit({ camera: null })
    camera?.close()
  }
}

function problemOf(error: unknown): ScanCameraState['problem'] {
  return error instanceof CameraError ? error.problem : 'photo'
}
