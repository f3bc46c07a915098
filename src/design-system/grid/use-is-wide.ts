import { type RefObject, useEffect, useState } from 'react'

/** Whether a view has room for more columns, for those who must count them. `Grid` knows by itself. */
export function useIsWide(view: RefObject<HTMLElement | null>): boolean {
  const [isWide, setWide] = useState(false)
  useEffect(() => {
    const observer = new ResizeObserver(([entry]) => {
      const { width } = entry!.contentRect
      // On a page that is being hidden nothing has a width.
      if (width) setWide(width >= 600)
    })
    observer.observe(view.current!)
    return () => observer.disconnect()
  }, [view])
  return isWide
}
