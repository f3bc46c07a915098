import { MotionToken, prefersReducedMotion } from '../tokens/motion-token'

/** Scrolls to the top. The animation takes the same time for lists of any length. */
export function scrollToTop(list: Element): void {
  const from = list.scrollTop
  if (from === 0) return
  const { duration } = prefersReducedMotion() ? MotionToken.instant : MotionToken.short
  const start = performance.now()
  const step = (now: number) => {
    const remaining = Math.max(0, 1 - (now - start) / (duration || 1))
    list.scrollTop = from * remaining ** 3
    if (remaining > 0) requestAnimationFrame(step)
  }
  requestAnimationFrame(step)
}
