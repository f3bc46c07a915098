import { StateHolder } from '../../../core/state-holder'
import { wait } from '../../../core/wait'
import { prefersReducedMotion } from '../../../design-system/tokens/motion-token'
import type { ScannerBloc } from './scanner-bloc'

/** Where the frame stands over the photo; `full` is all of it, `past` is out of sight below it. */
type FramePosition = 'full' | 'column' | 'square' | 'strip' | 'top' | 'bottom' | 'past'

/** Over and over, until there is an answer. */
const searchSequence: readonly FramePosition[] = ['column', 'square', 'strip', 'square']
/** Then it gathers in what was found, from top to bottom. */
const finalSequence: readonly FramePosition[] = ['strip', 'top', 'bottom', 'past']

/** In milliseconds; the styles of the frame move it in the same time. */
export const frameMoveMs: Record<FramePosition, number> = {
  full: 500,
  column: 500,
  square: 500,
  strip: 500,
  top: 500,
  bottom: 3000,
  past: 300,
}
/** How long the frame looks at one place. */
const framePauseMs = 500

/** The frame that searches the photo while the server does. Parts light up once it has passed over them all. */
export class ScanProgress extends StateHolder<{ readonly frame: FramePosition }> {
  readonly #newestRun = this.createLatestGuard()
  #resolveResponse = () => {}

  constructor(private readonly scanner: ScannerBloc) {
    super({ frame: 'full' })
    this.onClose(
      scanner.on('status', (status) => {
        if (status === 'preparing') void this.#run()
        else if (status === 'processing') this.#resolveResponse()
        else if (status !== 'finish') this.#reset()
      }),
    )
  }

  /** Whoever has seen enough of the show taps: the frame is past at once, and all parts light up. */
  skip(): void {
    if (this.scanner.state.status !== 'processing') return
    this.#newestRun.invalidate()
    this.emit({ frame: 'past' })
    void this.scanner.revealStarted()
    this.scanner.revealSkipped()
  }

  async #run(): Promise<void> {
    const { scanner } = this
    const isCurrent = this.#newestRun()
    const response = new Promise<void>((resolve) => (this.#resolveResponse = resolve))
    this.emit({ frame: 'full' })

    if (prefersReducedMotion()) await response
    for (let step = 0; scanner.state.status === 'preparing'; step++) {
      await this.#move(searchSequence[step % searchSequence.length]!)
      // Whoever has an answer needs to look no longer.
      await Promise.race([wait(framePauseMs), response])
      if (!isCurrent()) return
    }
    for (const position of finalSequence) {
      if (!isCurrent()) return
      if (position !== this.state.frame) await this.#move(position)
    }
    if (isCurrent()) void scanner.revealStarted()
  }

  async #move(frame: FramePosition): Promise<void> {
    this.emit({ frame })
    if (!prefersReducedMotion()) await wait(frameMoveMs[frame])
  }

  #reset(): void {
    this.#newestRun.invalidate()
    this.emit({ frame: 'full' })
  }
}
