import type { PageTransition } from '../../core/navigation/route'
import { MotionToken, prefersReducedMotion } from '../../design-system/tokens/motion-token'
import { hasNativeBackTransition } from '../../platform/back-swipe'

/**
 * Positions of a page: `offscreen` before it opens and after it has closed, `covered` while a newer page lies
 * above it. A covered page moves slightly to the side, which gives an impression of depth.
 */
const offsets: Record<PageTransition, { offscreen: string; covered: string }> = {
  slide: { offscreen: '100% 0', covered: '-28% 0' },
  'slide-up': { offscreen: '0 100%', covered: '0 0' },
  none: { offscreen: '0 0', covered: '0 0' },
}

/**
 * Animates the change from one page to another. `forward`: whether `to` opens above `from`; otherwise, `from`
 * closes. Without `to`, only the closing page moves.
 */
export function slidePages(
  from: HTMLElement,
  to: HTMLElement | undefined,
  transition: PageTransition,
  forward: boolean,
): Animation[] {
  const { offscreen, covered } = offsets[transition]
  const leaving = slide(from, '0 0', forward ? covered : offscreen)
  if (!to) return [leaving]
  return [leaving, slide(to, forward ? offscreen : covered, '0 0')]
}

function slide(page: HTMLElement, start: string, end: string): Animation {
  const isMoving = page.getAnimations().length > 0
  const timing =
    prefersReducedMotion() || hasNativeBackTransition() ? MotionToken.instant : MotionToken.medium
  return page.animate(
    { translate: [isMoving ? getComputedStyle(page).translate : start, end] },
    // Keeps the closed page off-screen until it is no longer rendered.
    { ...timing, fill: 'forwards' },
  )
}
