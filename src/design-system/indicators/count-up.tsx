/*
 * Animates by writing digits straight into the DOM, without a render per frame. `shown` keeps the
 * last number written, so a run cut short by a new `value` continues from there.
 */
import { useEffect, useRef, useState } from 'react'
import { MotionToken, prefersReducedMotion } from '../tokens/motion-token'
import styles from './count-up.module.css'

/** A number that runs to its new value, from wherever it is. A screen reader hears only where it ends. */
export function CountUp({ value, className }: { value: number; className?: string }) {
  // Never changes, so React has no reason to overwrite the digits of a running animation.
  const [first] = useState(value)
  const digits = useRef<HTMLSpanElement>(null)
  const shown = useRef(value)

  useEffect(() => {
    const from = shown.current
    if (from === value) return
    const start = performance.now()
    const duration = prefersReducedMotion() ? 1 : MotionToken.slow.duration
    let frame = requestAnimationFrame(function step(now) {
      const done = Math.min(1, Math.max(0, (now - start) / duration))
      // Fast at first, then slower: from 0 to 100, half the time gives 100 - 100 * 0.125, rounded
      // to 88.
      shown.current = Math.round(value - (value - from) * (1 - done) ** 3)
      if (digits.current) digits.current.textContent = String(shown.current)
      if (done < 1) frame = requestAnimationFrame(step)
    })
    return () => cancelAnimationFrame(frame)
  }, [value])

  return (
    <span className={className}>
      <span ref={digits} className={styles.digits} aria-hidden>
        {first}
      </span>
      <span className={styles.spoken}>{value}</span>
    </span>
  )
}
