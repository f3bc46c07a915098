import { useRef, type MouseEvent, type PointerEvent } from 'react'

const longPressMs = 500
const maxMovementPx = 10

/**
 * Gives what a button needs to take a long press beside its tap. A mouse's right button does the same, and so does
 * the menu key.
 */
export function useLongPress(onLongPress: (() => void) | undefined) {
  const press = useRef({ timer: 0, x: 0, y: 0, isLong: false })
  if (!onLongPress) return {}
  const cancelTimer = () => clearTimeout(press.current.timer)
  const trigger = () => {
    cancelTimer()
    if (press.current.isLong) return
    press.current.isLong = true
    onLongPress()
  }
  const handleTimeout = () => {
    trigger()
    suppressNextClick()
  }
  return {
    onPointerDown: ({ clientX: x, clientY: y, button }: PointerEvent) => {
      cancelTimer()
      press.current = {
        timer: button === 0 ? window.setTimeout(handleTimeout, longPressMs) : 0,
        x,
        y,
        isLong: false,
      }
    },
    onPointerMove: ({ clientX, clientY }: PointerEvent) => {
      if (Math.hypot(clientX - press.current.x, clientY - press.current.y) > maxMovementPx) cancelTimer()
    },
    onPointerUp: cancelTimer,
    onPointerCancel: cancelTimer,
    onPointerLeave: cancelTimer,
    onContextMenu: (event: MouseEvent) => {
      event.preventDefault()
      trigger()
    },
    // The finger that lifts after a long press is not a tap.
    onClickCapture: (event: MouseEvent) => {
      if (press.current.isLong) event.stopPropagation()
      press.current.isLong = false
    },
  }
}

/** In milliseconds: a click comes this soon after the finger has left, or never. */
const clickTimeoutMs = 100

/** What has opened below the finger must not take its lifting for a tap. */
function suppressNextClick(): void {
  const controller = new AbortController()
  const options = { capture: true, signal: controller.signal }
  window.addEventListener('click', (event) => event.stopPropagation(), options)
  window.addEventListener('pointerdown', () => controller.abort(), options)
  window.addEventListener('pointerup', () => setTimeout(() => controller.abort(), clickTimeoutMs), options)
}
