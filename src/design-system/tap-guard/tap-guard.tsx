import { useEffectEvent, useLayoutEffect, useRef } from 'react'
import { MotionToken } from '../tokens/motion-token'
import styles from './tap-guard.module.css'

interface TapGuardProps {
  /** What has come still moves: all of it is guarded, not only what lies under the finger. */
  isMoving?: boolean
}

/**
 * The second tap of a double one is not meant for what has just come under the finger. Stands last in a page or a
 * sheet; where a page changes what it shows, give it a new `key` with each step.
 */
export function TapGuard({ isMoving = false }: TapGuardProps) {
  const guard = useRef<HTMLDivElement>(null)
  const close = useEffectEvent(() => guardFromTaps(guard.current!, isMoving))
  // Also each time a hidden page is shown again.
  useLayoutEffect(() => close(), [])
  return <div ref={guard} className={styles.guard} />
}

interface Guarded {
  readonly place: Element
  readonly guard: Element
  readonly isMoving: boolean
  /** In the time of events. */
  until: () => number
}

const guarded = new Set<Guarded>()
/** Where the last finger came down, and what it came too early for. */
let finger = { x: 0, y: 0 }
let tooEarlyFor: readonly Element[] = []

function guardFromTaps(guard: HTMLElement, isMoving: boolean): () => void {
  // The same listeners each time, so they are there once.
  window.addEventListener('pointerdown', fingerCame, true)
  window.addEventListener('click', clicked, true)

  guard.style.top = `${guard.offsetParent?.scrollTop ?? 0}px`
  const { left, top } = guard.getBoundingClientRect()
  const clipPath = isMoving ? 'none' : `circle(60px at ${finger.x - left}px ${finger.y - top}px)`
  const frames = { visibility: ['visible', 'visible'], clipPath: [clipPath, clipPath] }
  const wait = guard.animate(frames, MotionToken.medium)
  // Not once it has told that it is over: on a busy phone that comes late, and would swallow a tap that was meant.
  const end = () =>
    wait.startTime === null ? Infinity : Number(wait.startTime) + MotionToken.medium.duration
  const entry: Guarded = { place: guard.parentElement!, guard, isMoving, until: end }
  guarded.add(entry)
  return () => {
    const until = Math.min(end(), performance.now())
    entry.until = () => until
    wait.cancel()
  }
}

function fingerCame({ clientX: x, clientY: y, target, timeStamp }: PointerEvent): void {
  finger = { x, y }
  for (const entry of guarded) if (entry.until() < timeStamp) guarded.delete(entry)
  tooEarlyFor = [...guarded]
    .filter(({ isMoving, guard }) => isMoving || guard === target)
    .map(({ place }) => place)
}

/** What is clicked is only looked for when the finger leaves, and may have come by then. */
function clicked(event: MouseEvent): void {
  // A key is no finger.
  if (!event.detail || !tooEarlyFor.some((place) => place.contains(event.target as Node))) return
  event.stopPropagation()
  event.preventDefault()
}
