import { type RefObject, useEffect, useState } from 'react'

/** Whether a view has room for more columns, for those who must count them. `Grid` knows by itself. */
export function useIsWide(view: RefObject<HTMLElement | null>): boolean {
  const [isWide, setWide] = useState(false)
  useEffect(() => {
    const observer = new ResizeObserver(([entry]) => setWide((entry?.contentRect.width ?? 0) >= 600))
    observer.observe(view.current!)
    return () => observer.disconnect()
  }, [view])
  return isWide
}
