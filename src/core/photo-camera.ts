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
  /** Why there is no picture. `photo`: the chosen file can't be read. */
  readonly problem: CameraProblem | 'photo' | null
  /**
   * Shown by a `CameraPreview` that fills the frame. Set before the camera is ready. The picture freezes when
   * the photo is taken, until `still` is set.
   */
  readonly camera: Camera | null
  /** The taken or chosen photo, already cropped, until the next photo. Only draw it: this class closes it. */
  readonly still: ImageBitmap | null
}

export const cameraDevice = { openCamera, preparePhoto }

/** Gets a photo from the camera or a file. Subclasses decide what happens to it, and add their own state. */
export abstract class PhotoCameraBloc<Extra extends object> extends StateHolder<PhotoCameraState & Extra> {
  /** Opening the camera, taking a photo and choosing one cancel each other: only the latest step counts. */
  readonly #newestStep = this.createLatestGuard()
  #isVisible = true

  constructor(
    extraState: Extra,
    /** Format of the photo, and width of the preview in pixels. */
    private readonly photoOptions: PhotoOptions & { readonly stillWidth: number },
    private readonly device: typeof cameraDevice,
  ) {
    super({ status: 'initial', problem: null, camera: null, still: null, ...extraState })
    this.onClose(() => {
      this.state.camera?.close()
      this.state.still?.close()
    })
  }

  /** Called when a new photo is started: reset the state of the last one. */
  protected abstract photoStarted(): void
  protected abstract cameraFailed(error: unknown): void

  /** Also restarts the camera after an error or a photo. */
  async cameraStartRequested(): Promise<void> {
    if (this.isClosed) return
    const isNewest = this.#startStep('initializing')
    this.#releaseCamera()
    if (!this.#isVisible) return
    try {
      const camera = await this.device.openCamera()
      if (!isNewest()) return camera.close()
      camera.onLost(() => this.state.camera === camera && this.#failed('busy'))
      this.#change({ camera })
      await camera.firstFrame
      if (isNewest()) this.#change({ status: 'ready' })
    } catch (error) {
      if (isNewest()) this.#failed(problemOf(error))
    }
  }

  /** Returns null if the camera is not ready, if another step was started meanwhile, or on failure. */
  protected async capture(): Promise<Blob | null> {
    const { camera, status } = this.state
    if (status !== 'ready' || !camera) return null
    return this.#getPhoto(
      () => camera.takePhoto(),
      (error) => {
        this.cameraFailed(error)
        return problemOf(error)
      },
    )
  }

  /** Uses an existing picture instead of the camera. */
  protected choose(read: () => Promise<Blob | ImageBitmap>): Promise<Blob | null> {
    return this.#getPhoto(read, () => 'photo')
  }

  /** Shows a photo that has already been processed. */
  async photoRestored(photo: Blob): Promise<void> {
    const isNewest = this.#startStep('captureSuccess')
    try {
      const still = await createImageBitmap(photo, { resizeWidth: this.photoOptions.stillWidth })
      if (isNewest()) this.#change({ still })
      else still.close()
    } catch {
      if (isNewest()) this.#failed('photo')
    }
  }

  /** Releases the camera for other apps while the page is hidden. */
  visibilityChanged(isVisible: boolean): void {
    if (isVisible === this.#isVisible) return
    this.#isVisible = isVisible
    const { status, problem } = this.state
    const isOpen = status === 'initializing' || status === 'ready'
    // The user may have allowed the camera meanwhile, or closed the app that was using it.
    if (isOpen || (isVisible && problem && problem !== 'photo')) void this.cameraStartRequested()
  }

  /** Shows the preview long before the photo is ready to be uploaded. */
  async #getPhoto(
    read: () => Promise<Blob | ImageBitmap>,
    problemFor: (error: unknown) => PhotoCameraState['problem'],
  ): Promise<Blob | null> {
    const isNewest = this.#startStep('captureInProgress')
    const onPreview = (still: ImageBitmap) => {
      if (!isNewest()) return still.close()
      this.#change({ still })
      this.#releaseCamera()
    }
    try {
      const { stillWidth: width, ...options } = this.photoOptions
      const photo = await this.device.preparePhoto(await read(), options, { width, show: onPreview })
      if (!isNewest()) return null
      this.#change({ status: 'captureSuccess' })
      return photo
    } catch (error) {
      if (isNewest()) this.#failed(problemFor(error))
      return null
    }
  }

  #startStep(status: CameraStatus): () => boolean {
    const { still } = this.state
    this.photoStarted()
    this.#change({ status, problem: null, still: null })
    still?.close()
    return this.#newestStep()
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
