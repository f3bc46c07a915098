import type { OpenPage } from '../../core/navigation/open-page'
import { MotionToken, prefersReducedMotion } from '../../design-system/tokens/motion-token'
import { hasNativeBackTransition } from '../../platform/back-swipe'

interface PageChange {
  readonly from: OpenPage
  readonly to: OpenPage
  readonly forward: boolean
}

/** A covered page steps aside a little, so that the two seem to lie on each other. */
const offsets = {
  slide: { offscreen: '100% 0', covered: '-28% 0' },
  'slide-up': { offscreen: '0 100%', covered: '0 0' },
  none: { offscreen: '0 0', covered: '0 0' },
}

/** Without `to` only the page that leaves is moved. */
export function slidePages(
  from: HTMLElement,
  to: HTMLElement | undefined,
  { forward, ...pages }: PageChange,
): Animation[] {
  const { offscreen, covered } = offsets[(forward ? pages.to : pages.from).transition]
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
    // A page that left stays out of sight until it is no longer drawn.
    { ...timing, fill: 'forwards' },
  )
}
