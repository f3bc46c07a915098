import type { PickServices } from '../../../core/services'
import { StateHolder } from '../../../core/state-holder'
import { wait } from '../../../core/wait'
import { type Camera, CameraError, type CameraProblem, openCamera } from '../../../platform/camera'

interface CodeReaderState {
  readonly camera: Camera | null
  /** Whether the camera has delivered its first frame. */
  readonly isReady: boolean
  readonly problem: CameraProblem | null
}

/** Large enough for a code that fills a third of the picture, and small enough to decode quickly. */
const frameSizePx = 640
const decodeIntervalMs = 100

/**
 * Reads a link from a QR code with the camera. Calls `onCode` once, with the last path segment of the link.
 */
export class CodeReaderBloc extends StateHolder<CodeReaderState> {
  readonly #latestStart = this.createLatestGuard()

  constructor(
    private readonly services: PickServices<'status'>,
    private readonly onCode: (code: string) => void,
    private readonly open = openCamera,
  ) {
    super({ camera: null, isReady: false, problem: null })
    this.onClose(services.status.on('visibility', () => void this.cameraStartRequested()))
    this.onClose(() => this.state.camera?.close())
    void this.cameraStartRequested()
  }

  /**
   * Opens the camera, unless the app is in the background. Also called when the user retries after an error.
   */
  async cameraStartRequested(): Promise<void> {
    const isLatest = this.#latestStart()
    this.state.camera?.close()
    this.emit({ camera: null, isReady: false, problem: null })
    if (this.services.status.state.visibility === 'background') return
    try {
      const camera = await this.open()
      if (!isLatest()) return camera.close()
      camera.onLost(() => {
        if (!isLatest()) return
        // Ends `findCode`, which would otherwise keep searching the last frame.
        this.#latestStart.invalidate()
        this.emit({ isReady: false, problem: 'busy' })
      })
      this.emit({ camera })
      await camera.firstFrame
      if (!isLatest()) return
      this.emit({ isReady: true })
      const code = await findCode(camera, isLatest)
      if (code && isLatest()) this.onCode(code)
    } catch (error) {
      if (isLatest()) this.emit({ problem: error instanceof CameraError ? error.problem : 'busy' })
    }
  }
}

async function findCode(camera: Camera, isActive: () => boolean): Promise<string | undefined> {
  const { decodeQR } = await import('qr/decode.js')
  while (isActive()) {
    const frame = camera.sampleFrame(frameSizePx)
    const code = frame && tryReadCode(() => decodeQR(frame))
    if (code) return code
    await wait(decodeIntervalMs)
  }
  return undefined
}

/**
 * Returns the last path segment of the link in the code. `decode` throws if the camera frame shows no code.
 */
function tryReadCode(decode: () => string): string | undefined {
  try {
    return decode().split('/').at(-1)
  } catch {
    return undefined
  }
}
