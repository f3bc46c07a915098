import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { findScrollParent } from './scroll-parent'

/**
 * Whether what lies below a bar has been scrolled. Other `content` begins at its top; whoever comes back to one finds
 * the place where it was left.
 */
export function useIsScrolled(bar: RefObject<HTMLElement | null>, content: string): boolean {
  const positions = useRef(new Map<string, number>())
  const [isScrolled, setScrolled] = useState(false)

  useLayoutEffect(() => {
    findScrollParent(bar.current)?.scrollTo(0, positions.current.get(content) ?? 0)
  }, [bar, content])

  useEffect(() => {
    const scroller = findScrollParent(bar.current)
    if (!scroller) return
    const handleScroll = () => {
      positions.current.set(content, scroller.scrollTop)
      // The bar grows and shrinks with it, which must not tip it over again.
      setScrolled((wasScrolled) => scroller.scrollTop > (wasScrolled ? 8 : 40))
    }
    scroller.addEventListener('scroll', handleScroll, { passive: true })
    return () => scroller.removeEventListener('scroll', handleScroll)
  }, [bar, content])
  return isScrolled
}
