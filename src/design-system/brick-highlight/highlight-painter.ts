import type { Box } from '../../core/models/brick'
import { MotionToken, prefersReducedMotion } from '../tokens/motion-token'

/** Opening in the dark overlay. */
interface HighlightWindow {
  readonly box: Box
  /** How much of the overlay is removed, from 0 to 1. */
  readonly reveal: number
  readonly line?: { readonly colour: string; readonly width: number }
}

/**
 * Overlay for a photo. Boxes are fractions of the photo's width and height. Line widths and padding are
 * fractions of its width.
 */
export interface Highlight {
  readonly overlayColour: string
  readonly windows: readonly HighlightWindow[]
  /** Space between each box and the edge of its window. */
  readonly padding: number
  /** Joins overlapping windows into one opening with a common outline. */
  readonly merged?: boolean
}

const boxKeys = new WeakMap<Box, string>()

/** Returns the same key for equal boxes. */
export function boxKeyOf(box: Box): string {
  let key = boxKeys.get(box)
  if (!key) boxKeys.set(box, (key = `${box.left} ${box.top} ${box.right} ${box.bottom}`))
  return key
}

/** Minimum time between two frames of a fade. More frames don't look smoother and would block slow phones. */
const minFrameMs = 24

interface PaintedWindow {
  reveal: number
  target: HighlightWindow
}

/**
 * Paints a dark overlay over a photo and cuts windows into it. Windows fade from their current state, so the
 * highlight may change many times a second. Only changed areas are repainted.
 */
export class HighlightPainter {
  readonly #context: CanvasRenderingContext2D
  readonly #windows = new Map<string, PaintedWindow>()
  #highlight: Highlight | undefined
  #createHighlight: (() => Highlight) | undefined
  #frame = 0
  #lastFrameTime = 0

  constructor(canvas: HTMLCanvasElement) {
    this.#context = canvas.getContext('2d')!
  }

  /**
   * Shows a new highlight in the next frame. If `show` is called several times before that, only the last
   * `createHighlight` runs.
   */
  show(createHighlight: () => Highlight): void {
    this.#createHighlight = createHighlight
    if (this.#frame) return
    this.#lastFrameTime = performance.now()
    this.#frame = requestAnimationFrame(this.#step)
  }

  /** Size in canvas pixels. */
  resize(width: number, height: number): void {
    const { canvas } = this.#context
    if (canvas.width === width && canvas.height === height) return
    canvas.width = width
    canvas.height = height
    this.#paint(fullArea)
  }

  stop(): void {
    cancelAnimationFrame(this.#frame)
    this.#frame = 0
  }

  readonly #step = (now: number) => {
    // Only fades are throttled. A new highlight is painted without delay, so that it changes together with
    // the rest of the page.
    if (!this.#createHighlight && now - this.#lastFrameTime < minFrameMs) {
      this.#frame = requestAnimationFrame(this.#step)
      return
    }
    const maxChange = Math.max(0, now - this.#lastFrameTime) / MotionToken.medium.duration
    this.#lastFrameTime = now
    let changedArea = this.#createHighlight ? this.#applyHighlight(this.#createHighlight()) : emptyArea
    this.#createHighlight = undefined

    let isMoving = false
    for (const [key, window] of this.#windows) {
      const { reveal, box, line } = window.target
      if (window.reveal !== reveal) {
        const remaining = reveal - window.reveal
        window.reveal =
          Math.abs(remaining) <= maxChange ? reveal : window.reveal + Math.sign(remaining) * maxChange
        isMoving ||= window.reveal !== reveal
        changedArea = union(changedArea, box)
      } else if (reveal === 0 && !line) this.#windows.delete(key)
    }
    if (changedArea !== emptyArea) this.#paint(changedArea)
    this.#frame = isMoving ? requestAnimationFrame(this.#step) : 0
  }

  /**
   * Returns `fullArea` if the whole overlay has to be repainted. If windows only fade, returns `emptyArea`,
   * and `#step` adds the areas of the fading windows.
   */
  #applyHighlight(highlight: Highlight): Box {
    const previous = this.#highlight
    this.#highlight = highlight
    // The first highlight appears without a fade.
    const isInstant = !previous || prefersReducedMotion()
    const removedKeys = new Set(this.#windows.keys())
    for (const target of highlight.windows) {
      const key = boxKeyOf(target.box)
      removedKeys.delete(key)
      const window = this.#windows.get(key)
      if (window) window.target = target
      else this.#windows.set(key, { reveal: 0, target })
    }
    for (const key of removedKeys) {
      const window = this.#windows.get(key)!
      window.target = { box: window.target.box, reveal: 0 }
    }
    if (isInstant) for (const window of this.#windows.values()) window.reveal = window.target.reveal
    const hasLines = highlight.windows.some(({ line }) => line)
    return isInstant || hasLines || previous.overlayColour !== highlight.overlayColour ? fullArea : emptyArea
  }

  #paint(area: Box): void {
    if (!this.#highlight) return
    const context = this.#context
    const { width, height } = context.canvas
    const { overlayColour, merged, padding } = this.#highlight
    const isNear = ({ left, top, right, bottom }: Box) =>
      left < area.right + padding * 2 &&
      right > area.left - padding * 2 &&
      top < area.bottom + padding * 2 &&
      bottom > area.top - padding * 2
    const windows = [...this.#windows.values()].filter(({ target }) => isNear(target.box))

    context.save()
    const [x, y, areaWidth, areaHeight] = this.#toCanvasRect(area)
    const [left, top] = [Math.floor(x) - 1, Math.floor(y) - 1]
    context.beginPath()
    context.rect(left, top, Math.ceil(x + areaWidth) + 1 - left, Math.ceil(y + areaHeight) + 1 - top)
    context.clip()
    context.clearRect(0, 0, width, height)
    context.fillStyle = overlayColour
    context.fillRect(0, 0, width, height)
    // Draws the lines first, twice as wide. Cutting out the windows then removes the inner half of each line,
    // and all lines inside other windows, so that only a common outline remains.
    if (merged) this.#drawLines(windows, 2)
    context.globalCompositeOperation = 'destination-out'
    // `destination-out` removes the overlay completely only if the fill colour is opaque.
    context.fillStyle = '#000'
    for (const { reveal, target } of windows) {
      if (reveal === 0) continue
      context.globalAlpha = reveal
      const rect = this.#toCanvasRect(target.box)
      // Windows without a line are rounded to whole pixels, so that their edges are sharp.
      context.fillRect(...(target.line ? rect : toWholePixels(rect)))
    }
    context.globalCompositeOperation = 'source-over'
    context.globalAlpha = 1
    if (!merged) this.#drawLines(windows, 1)
    context.restore()
  }

  #drawLines(windows: readonly PaintedWindow[], widthFactor: number): void {
    for (const { target } of windows) {
      if (!target.line) continue
      this.#context.strokeStyle = target.line.colour
      this.#context.lineWidth = target.line.width * this.#context.canvas.width * widthFactor
      this.#context.strokeRect(...this.#toCanvasRect(target.box))
    }
  }

  #toCanvasRect({ left, top, right, bottom }: Box): CanvasRect {
    const { width, height } = this.#context.canvas
    const padding = this.#highlight!.padding * width
    return [
      left * width - padding,
      top * height - padding,
      (right - left) * width + 2 * padding,
      (bottom - top) * height + 2 * padding,
    ]
  }
}

/** Left, top, width and height in canvas pixels. */
type CanvasRect = [number, number, number, number]

function toWholePixels([left, top, width, height]: CanvasRect): CanvasRect {
  const [x, y] = [Math.round(left), Math.round(top)]
  return [x, y, Math.round(left + width) - x, Math.round(top + height) - y]
}

const fullArea: Box = { left: 0, top: 0, right: 1, bottom: 1 }
const emptyArea: Box = { left: 1, top: 1, right: 0, bottom: 0 }

function union(a: Box, b: Box): Box {
  return {
    left: Math.min(a.left, b.left),
    top: Math.min(a.top, b.top),
    right: Math.max(a.right, b.right),
    bottom: Math.max(a.bottom, b.bottom),
  }
}
