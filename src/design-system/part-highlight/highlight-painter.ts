import type { Edges } from '../photo-crop/crop'
import { MotionToken, prefersReducedMotion } from '../tokens/motion-token'

/** An opening in the veil. */
export interface HighlightWindow {
  readonly box: Edges
  /** 0: covered like the rest. 1: the photo shows clearly. */
  readonly open: number
  readonly line?: { readonly colour: string; readonly width: number }
}

/** Boxes are fractions of the photo's width and height; the line's width and the padding are fractions of its width. */
export interface Highlight {
  readonly veil: string
  readonly windows: readonly HighlightWindow[]
  /** What every window is larger than its box, on each side. */
  readonly padding: number
  /** Overlapping windows become one opening with one line round it. */
  readonly merged?: boolean
}

export const keyOf = ({ left, top, right, bottom }: Edges) => `${left} ${top} ${right} ${bottom}`

/**
 * Paints a veil over a photo and opens windows in it. Each window moves to its new look from wherever it is, so looks
 * may change many times a second. It only works while something moves.
 */
export class HighlightPainter {
  readonly #pen: CanvasRenderingContext2D
  readonly #windows = new Map<string, { open: number; goal: HighlightWindow }>()
  #highlight: Highlight | undefined
  #frame = 0
  #last = 0

  constructor(canvas: HTMLCanvasElement) {
    this.#pen = canvas.getContext('2d')!
  }

  show(highlight: Highlight): void {
    // What is there from the start doesn't open, it is open.
    const isFirst = !this.#highlight
    this.#highlight = highlight
    const gone = new Set(this.#windows.keys())
    for (const goal of highlight.windows) {
      const key = keyOf(goal.box)
      gone.delete(key)
      this.#windows.set(key, { open: this.#windows.get(key)?.open ?? (isFirst ? goal.open : 0), goal })
    }
    for (const key of gone) {
      const window = this.#windows.get(key)!
      window.goal = { box: window.goal.box, open: 0 }
    }
    if (this.#frame) return
    this.#last = performance.now()
    this.#frame = requestAnimationFrame(this.#step)
  }

  /** In canvas pixels. */
  resize(width: number, height: number): void {
    const { canvas } = this.#pen
    if (canvas.width === width && canvas.height === height) return
    canvas.width = width
    canvas.height = height
    this.#paint()
  }

  stop(): void {
    cancelAnimationFrame(this.#frame)
    this.#frame = 0
  }

  readonly #step = (now: number) => {
    const most = prefersReducedMotion() ? 1 : Math.max(0, now - this.#last) / MotionToken.medium.duration
    this.#last = now
    let isMoving = false
    for (const [key, window] of this.#windows) {
      const way = window.goal.open - window.open
      window.open = Math.abs(way) <= most ? window.goal.open : window.open + Math.sign(way) * most
      if (window.open !== window.goal.open) isMoving = true
      else if (window.open === 0 && !window.goal.line) this.#windows.delete(key)
    }
    this.#paint()
    this.#frame = isMoving ? requestAnimationFrame(this.#step) : 0
  }

  #paint(): void {
    if (!this.#highlight) return
    const pen = this.#pen
    const { width, height } = pen.canvas
    const { veil, merged } = this.#highlight
    pen.clearRect(0, 0, width, height)
    pen.fillStyle = veil
    pen.fillRect(0, 0, width, height)
    // Lines drawn first lose their inner half, and all that lies within another window, when the windows open.
    if (merged) this.#drawLines(2)
    pen.globalCompositeOperation = 'destination-out'
    for (const { open, goal } of this.#windows.values()) {
      if (open === 0) continue
      pen.globalAlpha = open
      pen.fillRect(...this.#place(goal.box))
    }
    pen.globalCompositeOperation = 'source-over'
    pen.globalAlpha = 1
    if (!merged) this.#drawLines(1)
  }

  #drawLines(strength: number): void {
    for (const { goal } of this.#windows.values()) {
      if (!goal.line) continue
      this.#pen.strokeStyle = goal.line.colour
      this.#pen.lineWidth = goal.line.width * this.#pen.canvas.width * strength
      this.#pen.strokeRect(...this.#place(goal.box))
    }
  }

  #place({ left, top, right, bottom }: Edges): [number, number, number, number] {
    const { width, height } = this.#pen.canvas
    const padding = this.#highlight!.padding * width
    return [
      left * width - padding,
      top * height - padding,
      (right - left) * width + 2 * padding,
      (bottom - top) * height + 2 * padding,
    ]
  }
}
