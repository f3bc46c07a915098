import { useEffect, useState, type RefObject } from 'react'
import { findScrollParent } from './scroll-parent'

/**
 * Whether `element` has been scrolled out of sight under `bar`. `content`: text of the element. When the text
 * changes, the position is measured again.
 */
export function useScrolledUnder(
  bar: RefObject<HTMLElement | null>,
  element: RefObject<HTMLElement | null>,
  content: string | undefined,
): boolean {
  const [isUnder, setIsUnder] = useState(false)
  useEffect(() => {
    const scroller = findScrollParent(bar.current)
    if (!scroller) return
    const update = () => {
      if (!bar.current || !element.current) return
      const { bottom } = element.current.getBoundingClientRect()
      setIsUnder(bottom < bar.current.getBoundingClientRect().bottom)
    }
    update()
    scroller.addEventListener('scroll', update, { passive: true })
    return () => scroller.removeEventListener('scroll', update)
    // oxlint-disable-next-line react/exhaustive-effect-dependencies -- `content` triggers a new measurement
  }, [bar, element, content])
  return isUnder
}
