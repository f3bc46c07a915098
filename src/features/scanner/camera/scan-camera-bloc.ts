import { cameraDevice, PhotoCameraBloc } from '../../../core/photo-camera'
import type { PickServices } from '../../../core/services'
import { flagPreference } from '../../../core/storage/preferences'
import { wait } from '../../../core/wait'
import { MotionToken } from '../../../design-system/tokens/motion-token'
import { CameraError } from '../../../platform/camera'
import { type AccelerometerReading, onAccelerometerReading } from '../../../platform/motion-sensor'
import { scanPhoto } from '../../../platform/photo'
import type { ScannerMode } from '../scan/scanner-state'
import { readScanImage, type ScanImageSource } from './scan-images'

/** A photo that is ready to be sent, and how it came about. */
export interface ScanPhoto {
  readonly blob: Blob
  readonly isDemo: boolean
  /** Chosen, not taken. */
  readonly isFromFile: boolean
  /** How the phone was held; null when nobody knows. */
  readonly tilt: AccelerometerReading | null
}

interface ScanCameraState {
  /** What was taken or chosen, cut to 3:4, ready to be sent. */
  readonly photo: ScanPhoto | null
  /** Goes up whenever the viewfinder is to flash white. */
  readonly flashCount: number
  /** The user has yet to be told how to scan; the camera waits for it. */
  readonly needsHowTo: boolean
}

type Services = PickServices<'analytics' | 'preferences'>

const defaultDevice = { ...cameraDevice, onScannerSensorEvent: onAccelerometerReading, readScanImage }

/** Whoever scans in this way for the first time is told how. */
const howToSeenPreferences: Record<ScannerMode, ReturnType<typeof flagPreference>> = {
  single: flagPreference('scanFirstLaunchKey'),
  multiscan: flagPreference('pomScanFirstLaunchKey'),
}

/** In pixels: as sharp as the viewfinder is on any phone. */
const stillWidth = 1125

/** Gets the photo of a pile. */
export class ScanCameraBloc extends PhotoCameraBloc<ScanCameraState> {
  readonly #device: typeof defaultDevice
  /** How the phone is held; null without a sensor. */
  #tilt: AccelerometerReading | null = null

  constructor(
    private readonly services: Services,
    readonly mode: ScannerMode,
    device = defaultDevice,
  ) {
    super({ photo: null, flashCount: 0, needsHowTo: false }, { ...scanPhoto, stillWidth }, device)
    this.#device = device
    this.onClose(device.onScannerSensorEvent((reading) => (this.#tilt = reading)))
  }

  /** Explains how to scan, shows the given picture, or opens the camera. */
  async scannerOpened(forceHowTo = false, source?: ScanImageSource): Promise<void> {
    const { preferences } = this.services
    if (source) return this.scanImageChosen(source)
    if (preferences.get(howToSeenPreferences[this.mode]) && !forceHowTo) return this.cameraStartRequested()
    // The page is still on its way up.
    await wait(MotionToken.medium.duration)
    this.emit({ needsHowTo: true })
  }

  async photoCaptureRequested(): Promise<void> {
    const tilt = this.#tilt
    const blob = await this.capture()
    if (blob) this.emit({ photo: { blob, tilt, isDemo: false, isFromFile: false } })
  }

  async scanImageChosen(source: ScanImageSource): Promise<void> {
    const blob = await this.choose(() => this.#device.readScanImage(source))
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

  protected photoStarted(): void {
    this.emit({ photo: null })
  }

  protected cameraFailed(error: unknown): void {
    this.services.analytics.logAnalyticsEvent('camera_captured_error', {
      error: String(error),
      // The camera's own failures are told by their name.
      ...(error instanceof Error && !(error instanceof CameraError) && { stack: error.stack ?? '' }),
    })
  }
}
