import type { PickServices } from '../../../core/services'
import { StateHolder } from '../../../core/state-holder'
import { wait } from '../../../core/wait'
import { type Camera, CameraError, type CameraProblem, openCamera } from '../../../platform/camera'

interface CodeReaderState {
  readonly camera: Camera | null
  /** There is something to see. */
  readonly isReady: boolean
  readonly problem: CameraProblem | null
}

/** In pixels: fine enough for a code that fills a third of the picture, and quick to search. */
const frameSizePx = 640
/** Milliseconds between two looks. */
const decodeIntervalMs = 100

/** Looks for a QR code through the camera, and gives the end of its text once. */
export class CodeReaderBloc extends StateHolder<CodeReaderState> {
  readonly #newestStart = this.createLatestGuard()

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

  /** Also the way on after a failure. */
  async cameraStartRequested(): Promise<void> {
    const isNewest = this.#newestStart()
    this.state.camera?.close()
    this.emit({ camera: null, isReady: false, problem: null })
    if (this.services.status.state.visibility === 'background') return
    try {
      const camera = await this.open()
      if (!isNewest()) return camera.close()
      camera.onLost(() => {
        if (!isNewest()) return
        // There is nothing more to look for in the last picture.
        this.#newestStart.invalidate()
        this.emit({ isReady: false, problem: 'busy' })
      })
      this.emit({ camera })
      await camera.firstFrame
      if (!isNewest()) return
      this.emit({ isReady: true })
      const code = await findCode(camera, isNewest)
      if (code && isNewest()) this.onCode(code)
    } catch (error) {
      if (isNewest()) this.emit({ problem: error instanceof CameraError ? error.problem : 'busy' })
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

/** A link ends in what it is about. The decoder throws whenever there is no code in the picture. */
function tryReadCode(decode: () => string): string | undefined {
  try {
    return decode().split('/').at(-1)
  } catch {
    return undefined
  }
}
