import { Activity, type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import { findScrollParent } from '../scroll/scroll-parent'

interface TabViewsProps<Name extends string> {
  chosen: Name
  className?: string
  children: (name: Name) => ReactNode
}

/**
 * Content of the selected tab. Place it directly after the tab bar, whose height it measures. Each view keeps
 * its state and scroll position.
 */
export function TabViews<Name extends string>({ chosen, className, children }: TabViewsProps<Name>) {
  const container = useRef<HTMLDivElement>(null)
  const [opened, setOpened] = useState<readonly Name[]>([chosen])
  if (!opened.includes(chosen)) setOpened([...opened, chosen])

  /** How many pixels of each view have been scrolled under the sticky bar. */
  const scrollDepths = useRef(new Map<Name, number>())
  useLayoutEffect(() => {
    const views = container.current!
    const bar = views.previousElementSibling!
    const scroller = findScrollParent(views)!
    // Bottom edge of the sticky bar, measured from the top of the scrolling element.
    const barBottom = (parseFloat(getComputedStyle(bar).top) || 0) + bar.getBoundingClientRect().height
    const depth = () => scroller.getBoundingClientRect().top + barBottom - views.getBoundingClientRect().top
    const targetDepth = Math.max(0, scrollDepths.current.get(chosen) ?? 0)
    // A view without a saved position starts at its top. If its top is visible already, the page doesn't
    // scroll, so that the content above the bar stays visible.
    if (targetDepth || depth() > 0) scroller.scrollBy({ top: targetDepth - depth(), behavior: 'instant' })
    const saveDepth = () => void scrollDepths.current.set(chosen, depth())
    scroller.addEventListener('scroll', saveDepth, { passive: true })
    return () => scroller.removeEventListener('scroll', saveDepth)
  }, [chosen])

  return (
    <div ref={container} className={className}>
      {opened.map((name) => (
        <Activity key={name} mode={name === chosen ? 'visible' : 'hidden'}>
          {children(name)}
        </Activity>
      ))}
    </div>
  )
}
