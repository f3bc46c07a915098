import { useLayoutEffect, useRef } from 'react'
import { MotionToken } from '../tokens/motion-token'
import styles from './tap-guard.module.css'

/**
 * Prevents the second tap of a double tap from hitting content that the first tap has just opened: for a
 * short time, it blocks taps near the last one. Taps elsewhere work, even while a page is still moving.
 *
 * Place it at the end of an element that isn't animated, because the guard would move with it. Give it a new
 * `key` whenever the content of that element is replaced, so that it blocks taps again.
 */
export function TapGuard() {
  const guard = useRef<HTMLDivElement>(null)
  // Also runs when a hidden page is shown again, so that this page is guarded like a new one.
  useLayoutEffect(() => guardFromTaps(guard.current!), [])
  return <div ref={guard} className={styles.guard} />
}

interface Position {
  readonly x: number
  readonly y: number
}

/**
 * Active guards. Each one protects the area around a position. `until`: time at which the protection ends,
 * comparable with `event.timeStamp`.
 */
const guards = new Map<Element, Position & { readonly until: () => number }>()
const guardRadiusPx = 60
/** Position of the last touch. Null after the browser's Back, because no touch has opened that page. */
let lastTouch: Position | null = null
let isGuarded = false
// Registered when the module loads, so that it runs before other `popstate` listeners. They may immediately
// render a guard, which reads `lastTouch`.
globalThis.window?.addEventListener('popstate', () => (lastTouch = null))

function guardFromTaps(guard: HTMLElement): (() => void) | undefined {
  // Runs for every guard, but browsers add the same listener only once.
  window.addEventListener('pointerdown', handlePointerDown, true)
  window.addEventListener('click', blockGuardedClick, true)
  if (!lastTouch) return undefined

  guard.style.top = `${guard.offsetParent?.scrollTop ?? 0}px`
  const { left, top } = guard.getBoundingClientRect()
  const clipPath = `circle(${guardRadiusPx}px at ${lastTouch.x - left}px ${lastTouch.y - top}px)`
  const frames = { visibility: ['visible', 'visible'], clipPath: [clipPath, clipPath] }
  const animation = guard.animate(frames, MotionToken.medium)
  // Calculates when the animation ends. On a busy phone, the `finish` event comes late, and the guard would
  // block an intended tap.
  const until = () =>
    animation.startTime === null ? Infinity : Number(animation.startTime) + MotionToken.medium.duration
  guards.set(guard, { ...lastTouch, until })
  return () => {
    guards.delete(guard)
    animation.cancel()
  }
}

function handlePointerDown({ clientX: x, clientY: y, target, timeStamp }: PointerEvent): void {
  lastTouch = { x, y }
  for (const [guard, { until }] of guards) if (until() < timeStamp) guards.delete(guard)
  // On a busy phone the guard element may have disappeared before this event arrives, so the position is
  // checked here too. Elements outside the guarded content, such as the tab bar, stay usable.
  isGuarded = [...guards].some(
    ([{ parentElement: parent }, position]) =>
      Math.hypot(x - position.x, y - position.y) < guardRadiusPx &&
      parent!.parentElement!.contains(target as Node),
  )
}

/**
 * Blocks clicks that began near the guarded position. The guard element alone is not enough: browsers choose
 * the target of a click when the finger is lifted, and the element may have disappeared by then.
 */
function blockGuardedClick(event: MouseEvent): void {
  // Clicks by keyboard have a `detail` of 0.
  if (!event.detail || !isGuarded) return
  event.stopPropagation()
  event.preventDefault()
}
