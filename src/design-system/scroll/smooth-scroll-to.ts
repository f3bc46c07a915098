import { prefersReducedMotion } from '../tokens/motion-token'

/** Scrolls to a place in sight of the user; whoever wants things still is there at once. */
export function smoothScrollTo(
  scroller: Element | null,
  position: Pick<ScrollToOptions, 'left' | 'top'>,
): void {
  scroller?.scrollTo({ ...position, behavior: prefersReducedMotion() ? 'instant' : 'smooth' })
}
