import { useRef, type MouseEvent, type PointerEvent } from 'react'

const longPressMs = 500
const maxMovementPx = 10

/**
 * Returns event handlers that add a long press to a button. The right mouse button and the menu key trigger
 * it as well.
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
    // Forgets the previous long press. Otherwise, `onClickCapture` would ignore the click that the key
    // triggers.
    onKeyDown: () => void (press.current.isLong = false),
    onContextMenu: (event: MouseEvent) => {
      event.preventDefault()
      trigger()
    },
    // Lifting the finger after a long press must not count as a tap on the button.
    onClickCapture: (event: MouseEvent) => {
      if (press.current.isLong) event.stopPropagation()
      press.current.isLong = false
    },
  }
}

/** Browsers send the click within this time after the finger is lifted. */
const clickTimeoutMs = 100

/**
 * Ignores the click at the end of a long press, which could otherwise hit something that has just opened
 * below the finger.
 */
function suppressNextClick(): void {
  const controller = new AbortController()
  const options = { capture: true, signal: controller.signal }
  window.addEventListener('click', (event) => event.stopPropagation(), options)
  window.addEventListener('pointerdown', () => controller.abort(), options)
  window.addEventListener('pointerup', () => setTimeout(() => controller.abort(), clickTimeoutMs), options)
}
