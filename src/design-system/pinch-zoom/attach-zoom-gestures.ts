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
  const ended = new AbortController()
  const { signal } = ended
  const fingers = new Map<number, Point>()
  let view = identity
  let start = { view, middle: { x: 0, y: 0 }, distance: 1 }

  /** Counted from the corner of the content when it is whole. */
  const placeOf = ({ x, y }: Point): Point => {
    const { left, top } = content.getBoundingClientRect()
    return { x: x - left + view.x, y: y - top + view.y }
  }
  /** It always covers the place that it has when it is whole. */
  const look = ({ x, y, scale }: Transform, isGlide = false) => {
    const within = (moved: number, size: number) => Math.min(0, Math.max(moved, size * (1 - scale)))
    view = { x: within(x, content.offsetWidth), y: within(y, content.offsetHeight), scale }
    const { duration, easing } = MotionToken.medium
    content.style.transition =
      isGlide && !prefersReducedMotion() ? `transform ${duration}ms ${easing}` : 'none'
    content.style.transform = scale === 1 ? '' : `translate(${view.x}px, ${view.y}px) scale(${scale})`
    onZoom(scale)
  }
  const begin = () => {
    if (!fingers.size) return
    const { middle, distance } = pinchOf([...fingers.values()])
    start = { view, middle: placeOf(middle), distance }
  }
  const left = ({ pointerId }: PointerEvent) => {
    // The finger that stays goes on from here.
    if (fingers.delete(pointerId)) begin()
  }

  frame.addEventListener(
    'pointerdown',
    ({ pointerId, clientX: x, clientY: y, button }) => {
      if (button !== 0) return
      fingers.set(pointerId, { x, y })
      begin()
    },
    { signal },
  )
  // A mouse may leave the frame.
  window.addEventListener(
    'pointermove',
    ({ pointerId, clientX: x, clientY: y }) => {
      if (!fingers.has(pointerId)) return
      fingers.set(pointerId, { x, y })
      if (fingers.size === 1 && (isPanDisabled() || view.scale === 1)) return
      const grip = pinchOf([...fingers.values()])
      const { middle: from } = start
      const to = placeOf(grip.middle)
      const next = zoomAround(start.view, (start.view.scale * grip.distance) / start.distance, from)
      look({ ...next, x: next.x + to.x - from.x, y: next.y + to.y - from.y })
    },
    { signal },
  )
  window.addEventListener('pointerup', left, { signal })
  window.addEventListener('pointercancel', left, { signal })
  frame.addEventListener(
    'dblclick',
    ({ clientX: x, clientY: y }) => {
      if (!isPanDisabled())
        look(zoomAround(view, view.scale > 1 ? 1 : doubleTapScale, placeOf({ x, y })), true)
    },
    { signal },
  )
  frame.addEventListener(
    'wheel',
    (event) => {
      event.preventDefault()
      look(
        zoomAround(
          view,
          view.scale * wheelZoomFactor(event),
          placeOf({ x: event.clientX, y: event.clientY }),
        ),
      )
    },
    { signal, passive: false },
  )
  return () => ended.abort()
}
