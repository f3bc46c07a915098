import { useEffect, useEffectEvent, useRef, type RefObject } from 'react'

interface VisibilityOptions {
  /** Once for each time it comes into view. */
  onShown: () => void
  /** Once it has gone out of view altogether. */
  onHidden?: () => void
  /** How much must be seen to count as shown. */
  threshold?: number
}

/**
 * Tells when an element has come into view, and when it has gone again; half-way out and back doesn't count. Gives
 * the function that ends it.
 */
function watchVisibility(
  element: Element,
  { onShown, onHidden, threshold = 1 }: VisibilityOptions,
): () => void {
  let isShown = false
  // A hair less than all: at fractions of a pixel nothing is ever seen whole.
  const shownRatio = Math.min(threshold, 0.99)
  const observer = new IntersectionObserver(
    (entries) => {
      const { intersectionRatio: visibleRatio, isIntersecting } = entries.at(-1)!
      if (!isShown && isIntersecting && visibleRatio >= shownRatio) {
        isShown = true
        onShown()
      } else if (isShown && (!isIntersecting || visibleRatio < 0.01)) {
        isShown = false
        onHidden?.()
      }
    },
    { threshold: [0, 0.01, shownRatio] },
  )
  observer.observe(element)
  return () => {
    observer.disconnect()
    if (isShown) onHidden?.()
  }
}

/** The same for a view. It counts as hidden when its tab is left. */
export function useVisibility<Target extends Element>({
  onShown,
  onHidden,
  threshold,
}: VisibilityOptions): RefObject<Target | null> {
  const target = useRef<Target>(null)
  const shown = useEffectEvent(onShown)
  const hidden = useEffectEvent(() => onHidden?.())
  useEffect(
    () =>
      target.current
        ? watchVisibility(target.current, { onShown: shown, onHidden: hidden, threshold })
        : undefined,
    [threshold],
  )
  return target
}
