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
  /** Why there is no picture; `photo`: the chosen one can't be read. */
  readonly problem: CameraProblem | 'photo' | null
  /**
   * For a `LivePicture` that fills the frame. It is there before the camera is ready, and stands still from the shutter
   * until there is a `still`.
   */
  readonly camera: Camera | null
  /** What was taken or chosen, in its final shape, until the next photo. Draw it; never close it. */
  readonly still: ImageBitmap | null
}

export const cameraDevice = { openCamera, preparePhoto }

/**
 * Gets one photo, from the camera or from a file. Who extends it says what becomes of the photo, and adds a state of
 * its own.
 */
export abstract class PhotoCameraBloc<More extends object> extends StateHolder<PhotoCameraState & More> {
  /** Opening the camera, taking a photo, choosing one: the latest ends what came before. */
  readonly #newestStep = this.newest()
  #isSeen = true

  constructor(
    more: More,
    /** What photos are for, and how wide the picture is that is shown of them, in pixels. */
    private readonly shape: PhotoOptions & { readonly stillWidth: number },
    private readonly device: typeof cameraDevice,
  ) {
    super({ status: 'initial', problem: null, camera: null, still: null, ...more })
    this.onClose(() => {
      this.state.camera?.close()
      this.state.still?.close()
    })
  }

  /** A new photo begins: what is known of the last one goes. */
  protected abstract photoStarted(): void
  protected abstract cameraFailed(error: unknown): void

  /** Also the way on after a failure, and back from a photo. */
  async cameraStartRequested(): Promise<void> {
    if (this.isClosed) return
    const isNewest = this.#startStep('initializing')
    this.#releaseCamera()
    if (!this.#isSeen) return
    try {
      const camera = await this.device.openCamera()
      if (!isNewest()) return camera.close()
      camera.onLost(() => this.state.camera === camera && this.#failed('busy'))
      this.#change({ camera })
      await camera.firstPicture
      if (isNewest()) this.#change({ status: 'ready' })
    } catch (error) {
      if (isNewest()) this.#failed(problemOf(error))
    }
  }

  /** null: there was no camera ready, something else came between, or it failed. */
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

  /** Takes a picture that is there already. */
  protected choose(read: () => Promise<Blob | ImageBitmap>): Promise<Blob | null> {
    return this.#getPhoto(read, () => 'photo')
  }

  /** Shows a photo that has been dealt with already. */
  async photoRestored(photo: Blob): Promise<void> {
    const isNewest = this.#startStep('captureSuccess')
    try {
      const still = await createImageBitmap(photo, { resizeWidth: this.shape.stillWidth })
      if (isNewest()) this.#change({ still })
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

  /** The picture is shown long before it is ready to be sent. */
  async #getPhoto(
    read: () => Promise<Blob | ImageBitmap>,
    problemFor: (error: unknown) => PhotoCameraState['problem'],
  ): Promise<Blob | null> {
    const isNewest = this.#startStep('captureInProgress')
    const show = (still: ImageBitmap) => {
      if (!isNewest()) return still.close()
      this.#change({ still })
      this.#releaseCamera()
    }
    try {
      const { stillWidth: width, ...shape } = this.shape
      const photo = await this.device.preparePhoto(await read(), shape, { width, show })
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
    this.emit(change as Partial<PhotoCameraState & More>)
  }
}

function problemOf(error: unknown): PhotoCameraState['problem'] {
  return error instanceof CameraError ? error.problem : 'photo'
}
