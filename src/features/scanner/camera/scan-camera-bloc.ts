import { cameraDevice, PhotoCameraBloc } from '../../../core/photo-camera'
import type { PickServices } from '../../../core/services'
import { flagPreference } from '../../../core/storage/preferences'
import { wait } from '../../../core/wait'
import { MotionToken } from '../../../design-system/tokens/motion-token'
import { CameraError } from '../../../platform/camera'
import { type AccelerometerReading, onAccelerometerReading } from '../../../platform/motion-sensor'
import { scanPhotoOptions } from '../../../platform/photo'
import type { ScannerMode } from '../scan/scanner-state'
import { readScanImage, type ScanImageSource } from './scan-images'

/** A photo that is ready to be uploaded, and how it was made. */
export interface ScanPhoto {
  readonly blob: Blob
  readonly isDemo: boolean
  /** Whether the user has chosen the photo instead of taking it. */
  readonly isFromFile: boolean
  /** How the phone was held; null if unknown. */
  readonly tilt: AccelerometerReading | null
}

interface ScanCameraState {
  /** The taken or chosen photo, cropped to 3:4. */
  readonly photo: ScanPhoto | null
  /** Increases whenever the viewfinder has to flash white. */
  readonly flashCount: number
  /** Whether to show the scanning tips. The camera opens after them. */
  readonly needsHowTo: boolean
}

type Services = PickServices<'analytics' | 'preferences'>

const defaultDevice = { ...cameraDevice, onAccelerometerReading, readScanImage }

/** Whether the user has seen the scanning tips, for each mode. */
const howToSeenPreferences: Record<ScannerMode, ReturnType<typeof flagPreference>> = {
  single: flagPreference('scanFirstLaunchKey'),
  multiscan: flagPreference('pomScanFirstLaunchKey'),
}

/**
 * Width in pixels of the still picture that the viewfinder shows after the shot, sharp enough for any phone.
 */
const stillWidth = 1125

/** Gets the photo of a pile from the camera, a file or a sample. */
export class ScanCameraBloc extends PhotoCameraBloc<ScanCameraState> {
  readonly #device: typeof defaultDevice
  /** How the phone is held; null without a sensor. */
  #tilt: AccelerometerReading | null = null

  constructor(
    private readonly services: Services,
    readonly mode: ScannerMode,
    device = defaultDevice,
  ) {
    super({ photo: null, flashCount: 0, needsHowTo: false }, { ...scanPhotoOptions, stillWidth }, device)
    this.#device = device
    this.onClose(device.onAccelerometerReading((reading) => (this.#tilt = reading)))
  }

  /** Shows the scanning tips, scans the given picture, or opens the camera. */
  async scannerOpened(forceHowTo = false, source?: ScanImageSource): Promise<void> {
    const { preferences } = this.services
    if (source) return this.scanImageChosen(source)
    if (preferences.get(howToSeenPreferences[this.mode]) && !forceHowTo) return this.cameraStartRequested()
    // Waits until the page has slid in.
    await wait(MotionToken.medium.duration)
    this.emit({ needsHowTo: true })
  }

  async photoCaptureRequested(): Promise<void> {
    const tilt = this.#tilt
    const blob = await this.capture()
    if (blob) this.emit({ photo: { blob, tilt, isDemo: false, isFromFile: false } })
  }

  async scanImageChosen(source: ScanImageSource): Promise<void> {
    const blob = await this.importPhoto(() => this.#device.readScanImage(source))
    const isDemo = source.kind === 'demoImage'
    if (blob) this.emit({ photo: { blob, tilt: null, isDemo, isFromFile: true } })
  }

  shutterFlashed(): void {
    this.emit({ flashCount: this.state.flashCount + 1 })
  }

  howToShown(): void {
    this.services.preferences.set(howToSeenPreferences[this.mode], true)
    this.emit({ needsHowTo: false })
  }

  protected resetPhotoState(): void {
    this.emit({ photo: null })
  }

  protected captureFailed(error: unknown): void {
    this.services.analytics.logAnalyticsEvent('camera_captured_error', {
      error: String(error),
      // A `CameraError` needs no stack, because its name tells the cause.
      ...(error instanceof Error && !(error instanceof CameraError) && { stack: error.stack ?? '' }),
    })
  }
}
