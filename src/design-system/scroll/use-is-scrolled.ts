import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { findScrollParent } from './scroll-parent'

/**
 * Whether the list below a bar has been scrolled. `content`: identifies what the list shows, for example the
 * selected category. Each `content` has its own scroll position, which this hook restores.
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
      // Uses two thresholds, because the height of the bar depends on the result. With a single one, the bar
      // could flicker between both states.
      setScrolled((wasScrolled) => scroller.scrollTop > (wasScrolled ? 8 : 40))
    }
    scroller.addEventListener('scroll', handleScroll, { passive: true })
    return () => scroller.removeEventListener('scroll', handleScroll)
  }, [bar, content])
  return isScrolled
}
