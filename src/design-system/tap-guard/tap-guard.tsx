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
  const startGuard = useEffectEvent(() => guardFromTaps(guard.current!))
  // Also each time a hidden page is shown again.
  useLayoutEffect(() => startGuard(), [])
  return <div ref={guard} className={styles.guard} />
}

interface Position {
  readonly x: number
  readonly y: number
}

/** Guards with the place where they lie, and the time until which they hold, as events tell it. */
const guards = new Map<Element, Position & { readonly until: () => number }>()
/** In pixels: how far around that. */
const guardRadiusPx = 60
/** Where the last one came down; null when nothing that comes now was brought by a finger. */
let lastTouch: Position | null = null
let isGuarded = false
// To be known before others hear of it: they may show something at once.
globalThis.window?.addEventListener('popstate', () => (lastTouch = null))

function guardFromTaps(guard: HTMLElement): (() => void) | undefined {
  // The same listeners each time, so they are there once.
  window.addEventListener('pointerdown', handlePointerDown, true)
  window.addEventListener('click', blockGuardedClick, true)
  if (!lastTouch) return undefined

  guard.style.top = `${guard.offsetParent?.scrollTop ?? 0}px`
  const { left, top } = guard.getBoundingClientRect()
  const clipPath = `circle(${guardRadiusPx}px at ${lastTouch.x - left}px ${lastTouch.y - top}px)`
  const frames = { visibility: ['visible', 'visible'], clipPath: [clipPath, clipPath] }
  const animation = guard.animate(frames, MotionToken.medium)
  // Not once it has told that it is over: on a busy phone that comes late, and would swallow a tap that was meant.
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
  // A busy phone tells of it late: the guard may have gone by then. What lies beside it, as the tab bar, is open.
  isGuarded = [...guards].some(
    ([{ parentElement: parent }, position]) =>
      Math.hypot(x - position.x, y - position.y) < guardRadiusPx &&
      parent!.parentElement!.contains(target as Node),
  )
}

/** What is clicked is only looked for when the finger leaves. */
function blockGuardedClick(event: MouseEvent): void {
  // A key is no finger.
  if (!event.detail || !isGuarded) return
  event.stopPropagation()
  event.preventDefault()
}
