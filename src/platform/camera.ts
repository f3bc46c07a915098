export type CameraProblem = 'denied' | 'missing' | 'busy'

export class CameraError extends Error {
  override readonly name = 'CameraError'

  constructor(readonly problem: CameraProblem) {
    super(messages[problem])
  }
}

const messages: Record<CameraProblem, string> = {
  denied: 'The user or the browser has denied access to the camera',
  missing: 'There is no camera',
  busy: 'The camera is not available right now',
}

const problemsByErrorName: Record<string, CameraProblem> = {
  NotAllowedError: 'denied',
  SecurityError: 'denied',
  NotFoundError: 'missing',
  OverconstrainedError: 'missing',
}

/** A higher zoom would only enlarge the noise. */
const maxZoom = 10

/** Zoom and focus are missing in some browsers, and in TypeScript's own types. */
interface LensCapabilities extends MediaTrackCapabilities {
  readonly zoom?: { readonly min: number; readonly max: number }
  readonly focusMode?: readonly string[]
}

interface LensSettings extends MediaTrackConstraintSet {
  readonly zoom?: number
  readonly focusMode?: string
  readonly pointsOfInterest?: readonly { readonly x: number; readonly y: number }[]
}

/** Opens the rear camera, or the only camera of the device. Throws a `CameraError`. */
export async function openCamera(): Promise<Camera> {
  // Browsers provide `mediaDevices` only over HTTPS.
  if (!('mediaDevices' in navigator)) throw new CameraError('missing')
  try {
    const stream = await navigator.mediaDevices.getUserMedia({
      audio: false,
      video: { facingMode: 'environment', width: { ideal: 4096 }, height: { ideal: 3072 } },
    })
    return new Camera(stream)
  } catch (error) {
    throw new CameraError(problemsByErrorName[(error as DOMException).name] ?? 'busy')
  }
}

export class Camera {
  readonly #stream: MediaStream
  readonly #track: MediaStreamTrack
  readonly #lens: LensCapabilities
  #video: HTMLVideoElement | null = null
  /** Zoom by cropping the picture, for cameras that can't zoom themselves. */
  #digitalZoom = 1
  #context: OffscreenCanvasRenderingContext2D | undefined
  #resolveFirstFrame = () => {}
  /** Resolves when the preview shows its first frame. Photos can be taken from then on. */
  readonly firstFrame = new Promise<void>((resolve) => {
    // Resolves without the `loadeddata` event. The promise would otherwise keep the event in memory, and with
    // it the whole page.
    this.#resolveFirstFrame = () => resolve()
  })

  constructor(stream: MediaStream) {
    this.#stream = stream
    this.#track = stream.getVideoTracks()[0]!
    this.#lens = this.#track.getCapabilities?.() ?? {}
  }

  get maxZoom(): number {
    return Math.min(maxZoom, this.#lens.zoom?.max ?? maxZoom)
  }

  /** Calls `listener` when the device takes the camera away, for example during a phone call. */
  onLost(listener: () => void): void {
    this.#track.addEventListener('ended', listener)
  }

  /**
   * Shows the live picture in `video`, or removes the picture if `video` is null. `takePhoto` copies the
   * photo from this element. Views use `CameraPreview` instead.
   */
  showIn(video: HTMLVideoElement | null): void {
    // A video element that still has a stream would stay in memory after its page is closed.
    if (this.#video && this.#video !== video) this.#video.srcObject = null
    this.#video = video
    if (!video) return
    video.muted = true
    video.playsInline = true
    video.srcObject = this.#stream
    video.addEventListener('loadeddata', this.#resolveFirstFrame, { once: true })
    this.#applyDigitalZoom()
    // Rejects if the user leaves the page before playback begins.
    video.play().catch(() => {})
  }

  async setZoom(zoom: number): Promise<void> {
    const { zoom: range } = this.#lens
    if (range) return this.#applyToLens({ zoom: Math.min(Math.max(zoom, range.min), range.max) })
    this.#digitalZoom = Math.min(Math.max(zoom, 1), maxZoom)
    this.#applyDigitalZoom()
  }

  /**
   * Focuses on a point of the picture; `x` and `y` are between 0 and 1. Does nothing if the camera can only
   * focus automatically.
   */
  async focusAt(x: number, y: number): Promise<void> {
    if (this.#lens.focusMode?.includes('single-shot'))
      await this.#applyToLens({ focusMode: 'single-shot', pointsOfInterest: [{ x, y }] })
  }

  /** Also freezes the preview, so that users don't notice when the view replaces it with the photo. */
  async takePhoto(): Promise<ImageBitmap> {
    const video = this.#video
    if (!video || video.readyState < HTMLMediaElement.HAVE_CURRENT_DATA) throw new CameraError('busy')
    video.pause()
    const width = video.videoWidth / this.#digitalZoom
    const height = video.videoHeight / this.#digitalZoom
    return createImageBitmap(
      video,
      (video.videoWidth - width) / 2,
      (video.videoHeight - height) / 2,
      width,
      height,
    )
  }

  /**
   * Returns the central square of the current frame, scaled to `size` × `size` pixels; null if there is no
   * frame yet.
   */
  sampleFrame(size: number): ImageData | null {
    const video = this.#video
    if (!video || video.readyState < HTMLMediaElement.HAVE_CURRENT_DATA) return null
    this.#context ??= new OffscreenCanvas(size, size).getContext('2d', { willReadFrequently: true })!
    const { videoWidth: width, videoHeight: height } = video
    const side = Math.min(width, height)
    this.#context.drawImage(video, (width - side) / 2, (height - side) / 2, side, side, 0, 0, size, size)
    return this.#context.getImageData(0, 0, size, size)
  }

  /**
   * Turns the camera off. The preview keeps its last frame until `showIn(null)`, so that it doesn't turn
   * black while its page slides away.
   */
  close(): void {
    this.#video?.pause()
    for (const track of this.#stream.getTracks()) track.stop()
  }

  #applyDigitalZoom(): void {
    if (this.#video) this.#video.style.scale = String(this.#digitalZoom)
  }

  #applyToLens(settings: LensSettings): Promise<void> {
    return this.#track.applyConstraints({ advanced: [settings] })
  }
}
