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

/** More enlarges noise only. */
const maxZoom = 10

/** Zoom and focus are not offered everywhere, and TypeScript doesn't know them yet. */
interface LensCapabilities extends MediaTrackCapabilities {
  readonly zoom?: { readonly min: number; readonly max: number }
  readonly focusMode?: readonly string[]
}

interface LensSettings extends MediaTrackConstraintSet {
  readonly zoom?: number
  readonly focusMode?: string
  readonly pointsOfInterest?: readonly { readonly x: number; readonly y: number }[]
}

/** Opens the camera at the back, or the only one. Throws a `CameraError`. */
export async function openCamera(): Promise<Camera> {
  // Missing where the page was not loaded safely.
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
  /** What the lens can't do is cut out of the picture. */
  #digitalZoom = 1
  #context: OffscreenCanvasRenderingContext2D | undefined
  #resolveFirstFrame = () => {}
  /** Done once there is something to see, and to take a photo of. */
  readonly firstFrame = new Promise<void>((resolve) => {
    // Done with the event itself, it would keep the whole page in memory.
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

  /** Called when the device takes the camera away, for a phone call or another app. */
  onLost(listener: () => void): void {
    this.#track.addEventListener('ended', listener)
  }

  /** Views draw a `CameraPreview`. Photos are taken of what is shown. */
  showIn(video: HTMLVideoElement | null): void {
    // A video that still holds a stream outlives its page.
    if (this.#video && this.#video !== video) this.#video.srcObject = null
    this.#video = video
    if (!video) return
    video.muted = true
    video.playsInline = true
    video.srcObject = this.#stream
    video.addEventListener('loadeddata', this.#resolveFirstFrame, { once: true })
    this.#applyDigitalZoom()
    // A page that is left before it has begun to play breaks this off.
    video.play().catch(() => {})
  }

  async setZoom(zoom: number): Promise<void> {
    const { zoom: range } = this.#lens
    if (range) return this.#applyToLens({ zoom: Math.min(Math.max(zoom, range.min), range.max) })
    this.#digitalZoom = Math.min(Math.max(zoom, 1), maxZoom)
    this.#applyDigitalZoom()
  }

  /** The point is given in fractions of the picture. Lenses that can't be told focus by themselves. */
  async focusAt(x: number, y: number): Promise<void> {
    if (this.#lens.focusMode?.includes('single-shot'))
      await this.#applyToLens({ focusMode: 'single-shot', pointsOfInterest: [{ x, y }] })
  }

  /** What is shown stands still from then on, so that it can give way to the photo unseen. */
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

  /** The middle of what is shown, as large as asked for. Empty while there is nothing to see. */
  sampleFrame(size: number): ImageData | null {
    const video = this.#video
    if (!video || video.readyState < HTMLMediaElement.HAVE_CURRENT_DATA) return null
    this.#context ??= new OffscreenCanvas(size, size).getContext('2d', { willReadFrequently: true })!
    const { videoWidth: width, videoHeight: height } = video
    const side = Math.min(width, height)
    this.#context.drawImage(video, (width - side) / 2, (height - side) / 2, side, side, 0, 0, size, size)
    return this.#context.getImageData(0, 0, size, size)
  }

  /** What is shown stands still until `showIn(null)`, so that its page can leave with it. */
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
