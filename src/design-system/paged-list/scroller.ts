import { useEffect, useState, type RefObject } from 'react'

/** The element that a view scrolls in. */
export function scrollerOf(element: Element | null): HTMLElement | null {
  for (let parent = element?.parentElement; parent; parent = parent.parentElement)
    if (/auto|scroll/.test(getComputedStyle(parent).overflowY)) return parent
  return document.scrollingElement as HTMLElement | null
}

/** How far below its scroller's top a view begins. What stands above may grow and shrink. */
export function useDistanceFromTop(view: RefObject<HTMLElement | null>): number {
  const [distance, setDistance] = useState(0)
  useEffect(() => {
    const scroller = scrollerOf(view.current)
    if (!scroller) return
    const observer = new ResizeObserver(() => {
      // A page that is just being hidden reports its last size after its views have gone.
      if (!view.current) return
      const top = scroller === document.scrollingElement ? 0 : scroller.getBoundingClientRect().top
      setDistance(Math.round(view.current.getBoundingClientRect().top - top + scroller.scrollTop))
    })
    for (const child of scroller.children) observer.observe(child)
    return () => observer.disconnect()
  }, [view])
  return distance
}
