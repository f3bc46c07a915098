import { MotionToken, prefersReducedMotion } from '../tokens/motion-token'
import {
  measurePinch,
  type Point,
  doubleTapScale,
  type Transform,
  wheelZoomFactor,
  identity,
  zoomAround,
} from './transform'

interface ZoomGestureOptions {
  /** Element that receives the gestures. */
  readonly frame: HTMLElement
  /** Element inside `frame` that is enlarged and moved. */
  readonly content: HTMLElement
  /** Returns whether to ignore double taps and drags with a single finger. */
  readonly isPanDisabled: () => boolean
  readonly onZoom: (scale: number) => void
}

/**
 * Lets the user enlarge and move the content with two fingers, a double tap or the mouse wheel. Returns a
 * function that removes the listeners.
 */
export function attachZoomGestures({
  frame,
  content,
  isPanDisabled,
  onZoom,
}: ZoomGestureOptions): () => void {
  const controller = new AbortController()
  const { signal } = controller
  const fingers = new Map<number, Point>()
  let transform = identity
  let start = { transform, middle: { x: 0, y: 0 }, distance: 1 }

  /** Converts a screen position to a position relative to the untransformed content. */
  const toContentPoint = ({ x, y }: Point): Point => {
    const { left, top } = content.getBoundingClientRect()
    return { x: x - left + transform.x, y: y - top + transform.y }
  }
  /**
   * Moves and scales the content. The offsets are limited, so that the content always covers its original
   * area.
   */
  const applyTransform = ({ x, y, scale }: Transform, isAnimated = false) => {
    const clampOffset = (offset: number, size: number) => Math.min(0, Math.max(offset, size * (1 - scale)))
    transform = { x: clampOffset(x, content.offsetWidth), y: clampOffset(y, content.offsetHeight), scale }
    const { duration, easing } = MotionToken.medium
    content.style.transition =
      isAnimated && !prefersReducedMotion() ? `transform ${duration}ms ${easing}` : 'none'
    content.style.transform =
      scale === 1 ? '' : `translate(${transform.x}px, ${transform.y}px) scale(${scale})`
    onZoom(scale)
  }
  const startGesture = () => {
    if (!fingers.size) return
    const { middle, distance } = measurePinch([...fingers.values()])
    start = { transform, middle: toContentPoint(middle), distance }
  }
  const removeFinger = ({ pointerId }: PointerEvent) => {
    // The remaining finger continues from the current position.
    if (fingers.delete(pointerId)) startGesture()
  }

  // When the user returns to a page, the gestures are attached again, and the content may still be enlarged.
  applyTransform(identity)
  // After turning the phone, an enlarged photo could lie outside the screen.
  window.addEventListener('resize', () => applyTransform(transform), { signal })
  frame.addEventListener(
    'pointerdown',
    ({ pointerId, clientX: x, clientY: y, button }) => {
      if (button !== 0) return
      fingers.set(pointerId, { x, y })
      startGesture()
    },
    { signal },
  )
  // On `window`, because a mouse may leave the frame while dragging.
  window.addEventListener(
    'pointermove',
    ({ pointerId, clientX: x, clientY: y }) => {
      if (!fingers.has(pointerId)) return
      fingers.set(pointerId, { x, y })
      if (fingers.size === 1 && (isPanDisabled() || transform.scale === 1)) return
      const pinch = measurePinch([...fingers.values()])
      const { middle: from } = start
      const to = toContentPoint(pinch.middle)
      const next = zoomAround(
        start.transform,
        (start.transform.scale * pinch.distance) / start.distance,
        from,
      )
      applyTransform({ ...next, x: next.x + to.x - from.x, y: next.y + to.y - from.y })
    },
    { signal },
  )
  window.addEventListener('pointerup', removeFinger, { signal })
  window.addEventListener('pointercancel', removeFinger, { signal })
  frame.addEventListener(
    'dblclick',
    ({ clientX: x, clientY: y }) => {
      if (!isPanDisabled())
        applyTransform(
          zoomAround(transform, transform.scale > 1 ? 1 : doubleTapScale, toContentPoint({ x, y })),
          true,
        )
    },
    { signal },
  )
  frame.addEventListener(
    'wheel',
    (event) => {
      event.preventDefault()
      applyTransform(
        zoomAround(
          transform,
          transform.scale * wheelZoomFactor(event),
          toContentPoint({ x: event.clientX, y: event.clientY }),
        ),
      )
    },
    { signal, passive: false },
  )
  return () => controller.abort()
}
