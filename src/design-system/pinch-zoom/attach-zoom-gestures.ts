import { MotionToken, prefersReducedMotion } from '../tokens/motion-token'
import {
  pinchOf,
  type Point,
  doubleTapScale,
  type Transform,
  wheelZoomFactor,
  identity,
  zoomAround,
} from './transform'

interface ZoomGestureOptions {
  /** Takes the touches. */
  readonly frame: HTMLElement
  /** Is enlarged in it. */
  readonly content: HTMLElement
  /** One finger is needed for something else. */
  readonly isPanDisabled: () => boolean
  readonly onZoom: (scale: number) => void
}

/** Enlarges and moves the content with the fingers, a double tap or the wheel. Gives the function that ends it. */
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

  /** Counted from the corner of the content when it is whole. */
  const toContentPoint = ({ x, y }: Point): Point => {
    const { left, top } = content.getBoundingClientRect()
    return { x: x - left + transform.x, y: y - top + transform.y }
  }
  /** It always covers the place that it has when it is whole. */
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
    const { middle, distance } = pinchOf([...fingers.values()])
    start = { transform, middle: toContentPoint(middle), distance }
  }
  const removeFinger = ({ pointerId }: PointerEvent) => {
    // The finger that stays goes on from here.
    if (fingers.delete(pointerId)) startGesture()
  }

  frame.addEventListener(
    'pointerdown',
    ({ pointerId, clientX: x, clientY: y, button }) => {
      if (button !== 0) return
      fingers.set(pointerId, { x, y })
      startGesture()
    },
    { signal },
  )
  // A mouse may leave the frame.
  window.addEventListener(
    'pointermove',
    ({ pointerId, clientX: x, clientY: y }) => {
      if (!fingers.has(pointerId)) return
      fingers.set(pointerId, { x, y })
      if (fingers.size === 1 && (isPanDisabled() || transform.scale === 1)) return
      const pinch = pinchOf([...fingers.values()])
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
