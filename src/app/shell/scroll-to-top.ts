import { MotionToken, prefersReducedMotion } from '../../design-system/tokens/motion-token'

/** Brings a page back to its top within the time of a short motion, however long it is. */
export function scrollToTop(page: HTMLElement): void {
  const from = page.scrollTop
  if (from === 0) return
  const { duration } = prefersReducedMotion() ? MotionToken.instant : MotionToken.short
  const start = performance.now()
  const step = (now: number) => {
    const left = Math.max(0, 1 - (now - start) / (duration || 1))
    page.scrollTop = from * left ** 3
    if (left > 0) requestAnimationFrame(step)
  }
  requestAnimationFrame(step)
}
