import { useEffect, useEffectEvent, useRef, type RefObject } from 'react'

interface VisibilityOptions {
  /** Called whenever the element comes into view. */
  onShown: () => void
  /** Called when the element is completely out of view again. */
  onHidden?: () => void
  /** Visible fraction from which the element counts as shown. Default: 1. */
  threshold?: number
}

/**
 * Calls `onShown` when an element comes into view, and `onHidden` when it has left completely. Returns a
 * function that stops watching.
 */
function watchVisibility(
  element: Element,
  { onShown, onHidden, threshold = 1 }: VisibilityOptions,
): () => void {
  let isShown = false
  // Slightly less than 1, because rounding can keep the ratio of a fully visible element below 1.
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

/**
 * Hook for `watchVisibility`. The element also counts as hidden when the user switches to another tab of the
 * app.
 */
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
