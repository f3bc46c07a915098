import { StateHolder } from '../../../core/state-holder'
import { wait } from '../../../core/wait'
import { prefersReducedMotion } from '../../../design-system/tokens/motion-token'
import type { ScannerBloc } from './scanner-bloc'

/** Position of the frame over the photo: `full` covers all of it, `past` is below it and out of sight. */
type FramePosition = 'full' | 'column' | 'square' | 'strip' | 'top' | 'bottom' | 'past'

/** Movement of the frame while the server recognises the bricks, repeated until it responds. */
const searchSequence: readonly FramePosition[] = ['column', 'square', 'strip', 'square']
/** Movement after the response: over the whole photo, from top to bottom. */
const finalSequence: readonly FramePosition[] = ['strip', 'top', 'bottom', 'past']

/** How long the frame takes to reach each position. The CSS transition uses the same values. */
export const frameMoveMs: Record<FramePosition, number> = {
  full: 500,
  column: 500,
  square: 500,
  strip: 500,
  top: 500,
  bottom: 3000,
  past: 300,
}
/** Pause at each position of `searchSequence`. */
const framePauseMs = 500

/**
 * Moves a frame over the photo while the server recognises the bricks. The bricks are revealed after the
 * frame has passed all of them.
 */
export class ScanProgress extends StateHolder<{ readonly frame: FramePosition }> {
  readonly #latestRun = this.createLatestGuard()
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

  /** Skips the animation when the user taps: the frame disappears and all bricks are revealed immediately. */
  skip(): void {
    if (this.scanner.state.status !== 'processing') return
    this.#latestRun.invalidate()
    this.emit({ frame: 'past' })
    void this.scanner.revealStarted()
    this.scanner.revealSkipped()
  }

  async #run(): Promise<void> {
    const { scanner } = this
    const isCurrent = this.#latestRun()
    const response = new Promise<void>((resolve) => (this.#resolveResponse = resolve))
    this.emit({ frame: 'full' })

    if (prefersReducedMotion()) await response
    for (let step = 0; scanner.state.status === 'preparing'; step++) {
      await this.#move(searchSequence[step % searchSequence.length]!)
      // The response ends the pause early.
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
    this.#latestRun.invalidate()
    this.emit({ frame: 'full' })
  }
}
