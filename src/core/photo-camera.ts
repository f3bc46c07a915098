import { type Camera, CameraError, type CameraProblem, openCamera } from '../platform/camera'
import { type PhotoOptions, preparePhoto } from '../platform/photo'
import { StateHolder } from './state-holder'

export type CameraStatus =
  | 'initial'
  | 'initializing'
  | 'ready'
  | 'captureInProgress'
  | 'captureSuccess'
  | 'failure'

export interface PhotoCameraState {
  readonly status: CameraStatus
  /** Why the camera or the photo failed. `photo`: the chosen file can't be read. */
  readonly problem: CameraProblem | 'photo' | null
  /**
   * Rendered by `CameraPreview`, even before the camera is ready. The preview freezes when the photo is
   * taken, until `still` replaces it.
   */
  readonly camera: Camera | null
  /** The photo that was taken or chosen, already cropped. Views must not close it: this class does. */
  readonly still: ImageBitmap | null
}

export const cameraDevice = { openCamera, preparePhoto }

/** Takes a photo with the camera, or uses one from a file. Subclasses send it, and add their own state. */
export abstract class PhotoCameraBloc<Extra extends object> extends StateHolder<PhotoCameraState & Extra> {
  /** Starting the camera, taking a photo and choosing one cancel each other: only the latest counts. */
  readonly #latestStep = this.createLatestGuard()
  #isVisible = true

  constructor(
    extraState: Extra,
    /** Format of the photo, and width of `still` in pixels. */
    private readonly photoOptions: PhotoOptions & { readonly stillWidth: number },
    private readonly device: typeof cameraDevice,
  ) {
    super({ status: 'initial', problem: null, camera: null, still: null, ...extraState })
    this.onClose(() => {
      this.state.camera?.close()
      this.state.still?.close()
    })
  }

  /** Called before each new photo. Resets what the subclass stores about the previous one. */
  protected abstract resetPhotoState(): void
  /** Called when the camera is ready but can't take the photo. */
  protected abstract captureFailed(error: unknown): void

  /** Starts the camera, also after an error or for another photo. */
  async cameraStartRequested(): Promise<void> {
    if (this.isClosed) return
    const isLatest = this.#startStep('initializing')
    this.#releaseCamera()
    if (!this.#isVisible) return
    try {
      const camera = await this.device.openCamera()
      if (!isLatest()) return camera.close()
      camera.onLost(() => this.state.camera === camera && this.#failed('busy'))
      this.#change({ camera })
      await camera.firstFrame
      if (isLatest()) this.#change({ status: 'ready' })
    } catch (error) {
      if (isLatest()) this.#failed(problemOf(error))
    }
  }

  /**
   * Takes a photo. Returns null on failure, if the camera isn't ready, or if the user has chosen another
   * photo or restarted the camera meanwhile.
   */
  protected async capture(): Promise<Blob | null> {
    const { camera, status } = this.state
    if (status !== 'ready' || !camera) return null
    return this.#getPhoto(
      () => camera.takePhoto(),
      (error) => {
        this.captureFailed(error)
        return problemOf(error)
      },
    )
  }

  /** Uses an existing picture instead of the camera. */
  protected importPhoto(read: () => Promise<Blob | ImageBitmap>): Promise<Blob | null> {
    return this.#getPhoto(read, () => 'photo')
  }

  /** Shows a photo that was taken earlier. */
  async photoRestored(photo: Blob): Promise<void> {
    const isLatest = this.#startStep('captureSuccess')
    try {
      const still = await createImageBitmap(photo, { resizeWidth: this.photoOptions.stillWidth })
      if (isLatest()) this.#change({ still })
      else still.close()
    } catch {
      if (isLatest()) this.#failed('photo')
    }
  }

  /** Releases the camera while the page is hidden, so that other apps can use it. */
  visibilityChanged(isVisible: boolean): void {
    if (isVisible === this.#isVisible) return
    this.#isVisible = isVisible
    const { status, problem } = this.state
    const isOpen = status === 'initializing' || status === 'ready'
    // While the page was hidden, the user may have allowed the camera, or closed another app that was using
    // it.
    if (isOpen || (isVisible && problem && problem !== 'photo')) void this.cameraStartRequested()
  }

  /** Shows the photo as soon as it is decoded, long before it is ready to be uploaded. */
  async #getPhoto(
    read: () => Promise<Blob | ImageBitmap>,
    problemFor: (error: unknown) => PhotoCameraState['problem'],
  ): Promise<Blob | null> {
    const isLatest = this.#startStep('captureInProgress')
    const onPreview = (still: ImageBitmap) => {
      if (!isLatest()) return still.close()
      this.#change({ still })
      this.#releaseCamera()
    }
    try {
      const { stillWidth: width, ...options } = this.photoOptions
      const photo = await this.device.preparePhoto(await read(), options, { width, show: onPreview })
      if (!isLatest()) return null
      this.#change({ status: 'captureSuccess' })
      return photo
    } catch (error) {
      if (isLatest()) this.#failed(problemFor(error))
      return null
    }
  }

  #startStep(status: CameraStatus): () => boolean {
    const { still } = this.state
    this.resetPhotoState()
    this.#change({ status, problem: null, still: null })
    still?.close()
    return this.#latestStep()
  }

  #failed(problem: PhotoCameraState['problem']): void {
    this.#startStep('failure')
    this.#releaseCamera()
    this.#change({ problem })
  }

  #releaseCamera(): void {
    const { camera } = this.state
    this.#change({ camera: null })
    camera?.close()
  }

  #change(change: Partial<PhotoCameraState>): void {
    this.emit(change as Partial<PhotoCameraState & Extra>)
  }
}

function problemOf(error: unknown): PhotoCameraState['problem'] {
  return error instanceof CameraError ? error.problem : 'photo'
}
