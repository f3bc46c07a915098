import { prefersReducedMotion } from '../tokens/motion-token'

/** Brings a list back to its top. From far down it sets out near the top, so that the way is always short. */
export function scrollToTop(list: Element | null | undefined): void {
  if (!list) return
  list.scrollTop = Math.min(list.scrollTop, list.clientHeight)
  list.scrollTo({ top: 0, behavior: prefersReducedMotion() ? 'instant' : 'smooth' })
}
