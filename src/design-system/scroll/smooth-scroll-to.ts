import { prefersReducedMotion } from '../tokens/motion-token'

/** Scrolls with an animation, unless the user prefers reduced motion. */
export function smoothScrollTo(
  scroller: Element | null,
  position: Pick<ScrollToOptions, 'left' | 'top'>,
): void {
  scroller?.scrollTo({ ...position, behavior: prefersReducedMotion() ? 'instant' : 'smooth' })
}
