import { Activity, type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import { findScrollParent } from '../scroll/scroll-parent'

interface TabViewsProps<Name extends string> {
  chosen: Name
  className?: string
  children: (name: Name) => ReactNode
}

/**
 * Content of the selected tab. Has to follow the tab bar directly. Each view keeps its state and scroll
 * position.
 */
export function TabViews<Name extends string>({ chosen, className, children }: TabViewsProps<Name>) {
  const container = useRef<HTMLDivElement>(null)
  const [opened, setOpened] = useState<readonly Name[]>([chosen])
  if (!opened.includes(chosen)) setOpened([...opened, chosen])

  /** How far each view has been scrolled below the bar, in pixels. */
  const scrollDepths = useRef(new Map<Name, number>())
  useLayoutEffect(() => {
    const views = container.current!
    const bar = views.previousElementSibling!
    const scroller = findScrollParent(views)!
    // Bottom edge of the bar once it is sticky. Until then, content above the bar keeps it further down.
    const barBottom = (parseFloat(getComputedStyle(bar).top) || 0) + bar.getBoundingClientRect().height
    const depth = () => scroller.getBoundingClientRect().top + barBottom - views.getBoundingClientRect().top
    const targetDepth = Math.max(0, scrollDepths.current.get(chosen) ?? 0)
    // A new view only scrolls back if the bar is already sticky. Otherwise the content above the bar stays
    // where it is.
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
