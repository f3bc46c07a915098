import { useLayoutEffect, useRef } from 'react'
import styles from './tap-guard.module.css'

/**
 * Prevents the second tap of a double tap from pressing anything but the button that the first one has
 * pressed. When that button disappears or is covered, nothing near it can be tapped for a short time. Taps
 * elsewhere work, even while a page is still moving.
 *
 * Used once, above all pages and overlays. A button that gets another meaning needs another `key`, so that it
 * counts as a new one.
 */
export function TapGuard() {
  const guard = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => guardTaps(guard.current!), [])
  return <div ref={guard} className={styles.guard} />
}

/** The last touch of the screen. */
interface Touch {
  readonly x: number
  readonly y: number
  /** Comparable with `event.timeStamp`. */
  readonly time: number
  /** The touched button, or the touched element if it isn't in a button. */
  readonly target: Element
}

/** Maximum time between the taps of a double tap. */
export const doubleTapMs = 350
/** Distance from a touch within which nothing can be tapped once its target has disappeared. */
const guardRadiusPx = 60
/** Maximum distance between the taps of a double tap. Buttons lie further apart. */
const doubleTapRadiusPx = 24

function guardTaps(guard: HTMLElement): () => void {
  let touch: Touch | undefined
  let guarded: (Touch & { readonly animation: Animation }) | undefined
  let isBlocked = false

  const observer = new MutationObserver(() => {
    if (!touch || (touch.target.isConnected && !touch.target.closest('[inert]'))) return
    const { left, top } = guard.getBoundingClientRect()
    const clipPath = `circle(${guardRadiusPx}px at ${touch.x - left}px ${touch.y - top}px)`
    const frames = { visibility: ['visible', 'visible'], clipPath: [clipPath, clipPath] }
    guarded?.animation.cancel()
    guarded = { ...touch, animation: guard.animate(frames, doubleTapMs) }
    forgetTouch()
  })
  const forgetTouch = () => {
    touch = undefined
    observer.disconnect()
  }

  const isNear = (event: PointerEvent, { x, y }: Touch, radiusPx: number) =>
    Math.hypot(event.clientX - x, event.clientY - y) < radiusPx
  /**
   * Whether the guard was visible when the finger touched the screen. On a busy phone, the event can arrive
   * after the guard has disappeared, or the guard can disappear late.
   */
  const isGuarded = (event: PointerEvent) => {
    if (!guarded || !isNear(event, guarded, guardRadiusPx)) return false
    const { startTime } = guarded.animation
    return startTime === null || event.timeStamp < Number(startTime) + doubleTapMs
  }
  /** Whether another button has moved below the finger, for example in a row that scrolls after a tap. */
  const isOnOtherButton = (event: PointerEvent, target: Element) =>
    touch !== undefined &&
    target !== touch.target &&
    event.timeStamp - touch.time < doubleTapMs &&
    isNear(event, touch, doubleTapRadiusPx)

  const handlePointerDown = (event: PointerEvent) => {
    const element = event.target as Element
    const target = element.closest('button, a, label') ?? element
    isBlocked = isGuarded(event) || isOnOtherButton(event, target)
    if (isBlocked) return
    touch = { x: event.clientX, y: event.clientY, time: event.timeStamp, target }
    observer.observe(document.body, { subtree: true, childList: true, attributeFilter: ['inert'] })
  }
  const handlePointerUp = (event: PointerEvent) => {
    if (touch && !isNear(event, touch, doubleTapRadiusPx)) forgetTouch()
  }
  /**
   * The guard element alone is not enough: browsers choose the target of a click when the finger is lifted,
   * and the element may have disappeared by then.
   */
  const blockClick = (event: MouseEvent) => {
    // Clicks by keyboard have a `detail` of 0.
    if (!event.detail || !isBlocked) return
    event.stopPropagation()
    event.preventDefault()
  }

  const controller = new AbortController()
  const options = { capture: true, signal: controller.signal }
  window.addEventListener('pointerdown', handlePointerDown, options)
  window.addEventListener('click', blockClick, options)
  // A drag, a scroll and the browser's Back are no taps.
  window.addEventListener('pointerup', handlePointerUp, options)
  for (const name of ['pointercancel', 'popstate']) window.addEventListener(name, forgetTouch, options)
  return () => {
    controller.abort()
    observer.disconnect()
  }
}
