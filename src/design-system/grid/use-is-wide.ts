import { type RefObject, useEffect, useState } from 'react'

/**
 * Whether an element is at least 600 px wide, so that a `Grid` inside it shows its `wideColumns`. Only needed
 * by components that calculate with the number of columns.
 */
export function useIsWide(view: RefObject<HTMLElement | null>): boolean {
  const [isWide, setWide] = useState(false)
  useEffect(() => {
    const observer = new ResizeObserver(([entry]) => {
      const { width } = entry!.contentRect
      // Ignores the width of 0 that all elements of a hidden page have.
      if (width) setWide(width >= 600)
    })
    observer.observe(view.current!)
    return () => observer.disconnect()
  }, [view])
  return isWide
}
