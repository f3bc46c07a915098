import { useEffectEvent, useLayoutEffect, useRef } from 'react'
import { MotionToken } from '../tokens/motion-token'

/**
 * The second tap of a double one is not meant for what has just come under the finger; one elsewhere is, also while a
 * page still moves. Stands last in a page or a sheet; where a page changes what it shows, give it a new `key` with
 * each step.
 */
export function TapGuard() {
  const guard = useRef<HTMLDivElement>(null)
  const close = useEffectEvent(() => guardFromTaps(guard.current!))
  // Also each time a hidden page is shown again.
  useLayoutEffect(() => close(), [])
  return <div ref={guard} hidden />
}

interface Finger {
  readonly x: number
  readonly y: number
}

interface Guarded {
  readonly place: Element
  /** Where the tap was that has brought it. */
  readonly tap: Finger
  /** In the time of events. */
  until: () => number
}

/** In pixels, between the two taps of a double one. */
const reach = 60

const guarded = new Set<Guarded>()
const nowhere: Finger = { x: NaN, y: NaN }
let finger = nowhere
// What Back brings was brought by no finger. To be known before others hear of it: they may show something at once.
globalThis.window?.addEventListener('popstate', () => (finger = nowhere))
/** What the finger has come too early for. */
let tooEarlyFor: readonly Element[] = []

function guardFromTaps(guard: HTMLElement): () => void {
  // The same listeners each time, so they are there once.
  window.addEventListener('pointerdown', fingerCame, true)
  window.addEventListener('pointerup', keepAway, true)
  window.addEventListener('click', clicked, true)

  // Changes nothing: it only tells when this is first seen, which may be late on a busy phone.
  const wait = guard.animate({}, MotionToken.medium)
  const end = () =>
    wait.startTime === null ? Infinity : Number(wait.startTime) + MotionToken.medium.duration
  const entry: Guarded = { place: guard.parentElement!, tap: finger, until: end }
  guarded.add(entry)
  return () => {
    const until = Math.min(end(), performance.now())
    entry.until = () => until
    wait.cancel()
  }
}

function fingerCame(event: PointerEvent): void {
  const { clientX: x, clientY: y, timeStamp } = event
  finger = { x, y }
  for (const entry of guarded) if (entry.until() < timeStamp) guarded.delete(entry)
  tooEarlyFor = [...guarded]
    .filter(({ tap }) => Math.hypot(x - tap.x, y - tap.y) < reach)
    .map(({ place }) => place)
  keepAway(event)
}

/** What is clicked is only looked for when the finger leaves, and may have come by then. */
function clicked(event: MouseEvent): void {
  // A key is no finger.
  if (event.detail) keepAway(event)
}

function keepAway(event: MouseEvent): void {
  if (!tooEarlyFor.some((place) => place.contains(event.target as Node))) return
  event.stopPropagation()
  event.preventDefault()
}
