import { useEffectEvent, useLayoutEffect, useRef } from 'react'
import { MotionToken } from '../tokens/motion-token'
import styles from './tap-guard.module.css'

/**
 * The second tap of a double one is not meant for what has just come under the finger; one elsewhere is, also while a
 * page still moves. Lies for a moment where the last tap was. Stands last in what doesn't move itself; where that
 * changes what it shows, give it a new `key` with each step.
 */
export function TapGuard() {
  const guard = useRef<HTMLDivElement>(null)
  const close = useEffectEvent(() => guardFromTaps(guard.current!))
  // Also each time a hidden page is shown again.
  useLayoutEffect(() => close(), [])
  return <div ref={guard} className={styles.guard} />
}

/** Guards with the time until which they hold, as events tell it. */
const guarded = new Map<Element, () => number>()
/** Where the last one came down; null when nothing that comes now was brought by a finger. */
let finger: { readonly x: number; readonly y: number } | null = null
let isTooEarly = false
// To be known before others hear of it: they may show something at once.
globalThis.window?.addEventListener('popstate', () => (finger = null))

function guardFromTaps(guard: HTMLElement): (() => void) | undefined {
  // The same listeners each time, so they are there once.
  window.addEventListener('pointerdown', fingerCame, true)
  window.addEventListener('click', clicked, true)
  if (!finger) return undefined

  guard.style.top = `${guard.offsetParent?.scrollTop ?? 0}px`
  const { left, top } = guard.getBoundingClientRect()
  const clipPath = `circle(60px at ${finger.x - left}px ${finger.y - top}px)`
  const frames = { visibility: ['visible', 'visible'], clipPath: [clipPath, clipPath] }
  const wait = guard.animate(frames, MotionToken.medium)
  // Not once it has told that it is over: on a busy phone that comes late, and would swallow a tap that was meant.
  const end = () =>
    wait.startTime === null ? Infinity : Number(wait.startTime) + MotionToken.medium.duration
  guarded.set(guard, end)
  return () => {
    const until = Math.min(end(), performance.now())
    guarded.set(guard, () => until)
    wait.cancel()
  }
}

function fingerCame({ clientX: x, clientY: y, target, timeStamp }: PointerEvent): void {
  finger = { x, y }
  for (const [guard, until] of guarded) if (until() < timeStamp) guarded.delete(guard)
  isTooEarly = guarded.has(target as Element)
}

/** What is clicked is only looked for when the finger leaves, and the guard may have gone by then. */
function clicked(event: MouseEvent): void {
  // A key is no finger.
  if (!event.detail || !isTooEarly) return
  event.stopPropagation()
  event.preventDefault()
}
