import type { Box } from '../../core/models/pile-part'
import { MotionToken, prefersReducedMotion } from '../tokens/motion-token'

/** An opening in the veil. */
interface HighlightWindow {
  readonly box: Box
  /** 0: covered like the rest. 1: the photo shows clearly. */
  readonly open: number
  readonly line?: { readonly colour: string; readonly width: number }
}

/** Boxes are fractions of the photo's width and height; the line's width and the padding are fractions of its width. */
export interface Highlight {
  readonly overlayColour: string
  readonly windows: readonly HighlightWindow[]
  /** What every window is larger than its box, on each side. */
  readonly padding: number
  /** Overlapping windows become one opening with one line round it. */
  readonly merged?: boolean
}

const keys = new WeakMap<Box, string>()

/** The same for equal boxes. */
export function boxKeyOf(box: Box): string {
  let key = keys.get(box)
  if (!key) keys.set(box, (key = `${box.left} ${box.top} ${box.right} ${box.bottom}`))
  return key
}

/** In milliseconds. A fade looks no softer with more steps, and slow phones can't do much else beside them. */
const minFrameMs = 24

interface PaintedWindow {
  open: number
  goal: HighlightWindow
}

/**
 * Paints a veil over a photo and opens windows in it. Each window moves to its new look from wherever it is, so looks
 * may change many times a second. It only works while something moves, and only where it does.
 */
export class HighlightPainter {
  readonly #pen: CanvasRenderingContext2D
  readonly #windows = new Map<string, PaintedWindow>()
  #highlight: Highlight | undefined
  #next: (() => Highlight) | undefined
  #frame = 0
  #last = 0

  constructor(canvas: HTMLCanvasElement) {
    this.#pen = canvas.getContext('2d')!
  }

  /** Only what is newest at the next frame is worked out. */
  show(next: () => Highlight): void {
    this.#next = next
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
    this.#paint(everything)
  }

  stop(): void {
    cancelAnimationFrame(this.#frame)
    this.#frame = 0
  }

  readonly #step = (now: number) => {
    // What is new comes at once, together with all else that it changes on the screen.
    if (!this.#next && now - this.#last < minFrameMs) {
      this.#frame = requestAnimationFrame(this.#step)
      return
    }
    const maxChange = Math.max(0, now - this.#last) / MotionToken.medium.duration
    this.#last = now
    let changed = this.#next ? this.#take(this.#next()) : nothing
    this.#next = undefined

    let isMoving = false
    for (const [key, window] of this.#windows) {
      const { open, box, line } = window.goal
      if (window.open !== open) {
        const way = open - window.open
        window.open = Math.abs(way) <= maxChange ? open : window.open + Math.sign(way) * maxChange
        isMoving ||= window.open !== open
        changed = around(changed, box)
      } else if (open === 0 && !line) this.#windows.delete(key)
    }
    if (changed !== nothing) this.#paint(changed)
    this.#frame = isMoving ? requestAnimationFrame(this.#step) : 0
  }

  /** Gives the area that looks different at once. */
  #take(highlight: Highlight): Box {
    const before = this.#highlight
    this.#highlight = highlight
    // What is there from the start doesn't open, it is open.
    const isStill = !before || prefersReducedMotion()
    const gone = new Set(this.#windows.keys())
    for (const goal of highlight.windows) {
      const key = boxKeyOf(goal.box)
      gone.delete(key)
      const window = this.#windows.get(key)
      if (window) window.goal = goal
      else this.#windows.set(key, { open: 0, goal })
    }
    for (const key of gone) {
      const window = this.#windows.get(key)!
      window.goal = { box: window.goal.box, open: 0 }
    }
    if (isStill) for (const window of this.#windows.values()) window.open = window.goal.open
    const hasLines = highlight.windows.some(({ line }) => line)
    return isStill || hasLines || before.overlayColour !== highlight.overlayColour ? everything : nothing
  }

  #paint(area: Box): void {
    if (!this.#highlight) return
    const pen = this.#pen
    const { width, height } = pen.canvas
    const { overlayColour, merged, padding } = this.#highlight
    const isNear = ({ left, top, right, bottom }: Box) =>
      left < area.right + padding * 2 &&
      right > area.left - padding * 2 &&
      top < area.bottom + padding * 2 &&
      bottom > area.top - padding * 2
    const windows = [...this.#windows.values()].filter(({ goal }) => isNear(goal.box))

    pen.save()
    const [x, y, across, down] = this.#place(area)
    const [left, top] = [Math.floor(x) - 1, Math.floor(y) - 1]
    pen.beginPath()
    pen.rect(left, top, Math.ceil(x + across) + 1 - left, Math.ceil(y + down) + 1 - top)
    pen.clip()
    pen.clearRect(0, 0, width, height)
    pen.fillStyle = overlayColour
    pen.fillRect(0, 0, width, height)
    // Lines drawn first lose their inner half, and all that lies within another window, when the windows open.
    if (merged) this.#drawLines(windows, 2)
    pen.globalCompositeOperation = 'destination-out'
    // What takes away must be opaque itself, or a thin veil would stay over what should be clear.
    pen.fillStyle = '#000'
    for (const { open, goal } of windows) {
      if (open === 0) continue
      pen.globalAlpha = open
      const place = this.#place(goal.box)
      // Without a line round it the edge itself has to be sharp.
      pen.fillRect(...(goal.line ? place : toWholePixels(place)))
    }
    pen.globalCompositeOperation = 'source-over'
    pen.globalAlpha = 1
    if (!merged) this.#drawLines(windows, 1)
    pen.restore()
  }

  #drawLines(windows: readonly PaintedWindow[], strength: number): void {
    for (const { goal } of windows) {
      if (!goal.line) continue
      this.#pen.strokeStyle = goal.line.colour
      this.#pen.lineWidth = goal.line.width * this.#pen.canvas.width * strength
      this.#pen.strokeRect(...this.#place(goal.box))
    }
  }

  #place({ left, top, right, bottom }: Box): Place {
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

/** Left, top, width and height, in canvas pixels. */
type Place = [number, number, number, number]

function toWholePixels([left, top, width, height]: Place): Place {
  const [x, y] = [Math.round(left), Math.round(top)]
  return [x, y, Math.round(left + width) - x, Math.round(top + height) - y]
}

const everything: Box = { left: 0, top: 0, right: 1, bottom: 1 }
const nothing: Box = { left: 1, top: 1, right: 0, bottom: 0 }

function around(one: Box, other: Box): Box {
  return {
    left: Math.min(one.left, other.left),
    top: Math.min(one.top, other.top),
    right: Math.max(one.right, other.right),
    bottom: Math.max(one.bottom, other.bottom),
  }
}
