import { type PointerEvent, type RefObject, useEffect, useEffectEvent, useRef } from 'react'
import type { Corner } from './box-step-bloc'

/** Position in fractions of the photo. */
export interface PhotoPoint {
  readonly x: number
  readonly y: number
}

interface BoxGestures {
  onTap: (point: PhotoPoint) => void
  onLongPress: (point: PhotoPoint) => void
  /**
   * Called while a finger drags anywhere but on a corner of the edited box. This moves the whole box, even if
   * the finger isn't on it.
   */
  onMove: (dx: number, dy: number) => void
  onCorner: (corner: Corner, dx: number, dy: number) => void
  onEnd: () => void
}

const longPressMs = 500
const dragThresholdPx = 8
/** The box moves faster than the finger, so that the finger doesn't cover it. */
const dragFactor = 1.5

interface Press {
  x: number
  y: number
  readonly corner: Corner | undefined
  isMoving: boolean
  /**
   * Whether to ignore the rest of the gesture, because it is a long press or a second finger has touched the
   * photo.
   */
  isHandled: boolean
}

/**
 * Distinguishes taps, long presses and drags on a photo. Gestures with two fingers zoom the photo and are
 * ignored here.
 */
export function useBoxGestures(photo: RefObject<HTMLElement | null>, gestures: BoxGestures) {
  const press = useRef<Press>(undefined)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  const handleLongPress = useEffectEvent((point: PhotoPoint) => gestures.onLongPress(point))
  useEffect(() => () => clearTimeout(timer.current), [])

  const pointAt = ({ clientX, clientY }: { clientX: number; clientY: number }): PhotoPoint => {
    const { left, top, width, height } = photo.current!.getBoundingClientRect()
    return { x: (clientX - left) / width, y: (clientY - top) / height }
  }

  return {
    onPointerDown: (event: PointerEvent<HTMLElement>) => {
      clearTimeout(timer.current)
      if (!event.isPrimary || event.button !== 0) {
        if (press.current) press.current.isHandled = true
        return
      }
      const corner = (event.target as HTMLElement).dataset.corner?.split(',') as unknown as Corner | undefined
      const { clientX: x, clientY: y } = event
      const started: Press = { x, y, corner, isMoving: false, isHandled: false }
      press.current = started
      event.currentTarget.setPointerCapture(event.pointerId)
      const point = pointAt(event)
      timer.current = setTimeout(() => {
        if (started.isMoving || started.isHandled || corner) return
        started.isHandled = true
        handleLongPress(point)
      }, longPressMs)
    },
    onPointerMove: (event: PointerEvent<HTMLElement>) => {
      const current = press.current
      if (!current || current.isHandled || !event.isPrimary) return
      const { clientX: x, clientY: y } = event
      if (!current.isMoving && Math.hypot(x - current.x, y - current.y) < dragThresholdPx) return
      clearTimeout(timer.current)
      current.isMoving = true
      const { width, height } = photo.current!.getBoundingClientRect()
      const dx = (x - current.x) / width
      const dy = (y - current.y) / height
      if (current.corner) gestures.onCorner(current.corner, dx, dy)
      else gestures.onMove(dx * dragFactor, dy * dragFactor)
      Object.assign(current, { x, y })
    },
    onPointerUp: (event: PointerEvent<HTMLElement>) => {
      const ended = press.current
      if (!ended || !event.isPrimary) return
      clearTimeout(timer.current)
      press.current = undefined
      if (ended.isMoving) gestures.onEnd()
      else if (!ended.isHandled && !ended.corner) gestures.onTap(pointAt(event))
    },
    onPointerCancel: () => {
      clearTimeout(timer.current)
      if (press.current?.isMoving) gestures.onEnd()
      press.current = undefined
    },
  }
}
