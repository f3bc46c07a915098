import { prefersReducedMotion } from '../tokens/motion-token'

/** Scrolls to a place in sight of the user; whoever wants things still is there at once. */
export function smoothScrollTo(scroller: Element | null, place: Pick<ScrollToOptions, 'left' | 'top'>): void {
  scroller?.scrollTo({ ...place, behavior: prefersReducedMotion() ? 'instant' : 'smooth' })
}
