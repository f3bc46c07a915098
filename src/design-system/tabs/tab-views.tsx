import { Activity, type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import { findScrollParent } from '../scroll/scroll-parent'

interface TabViewsProps<Name extends string> {
  chosen: Name
  className?: string
  children: (name: Name) => ReactNode
}

/**
 * What lies behind tabs, right below the bar that holds them. Each view stays as it was left, also in its place; one that
 * is new begins at its top.
 */
export function TabViews<Name extends string>({ chosen, className, children }: TabViewsProps<Name>) {
  const container = useRef<HTMLDivElement>(null)
  const [opened, setOpened] = useState<readonly Name[]>([chosen])
  if (!opened.includes(chosen)) setOpened([...opened, chosen])

  /** In pixels, how far each has been scrolled under the bar. */
  const scrollDepths = useRef(new Map<Name, number>())
  useLayoutEffect(() => {
    const views = container.current!
    const bar = views.previousElementSibling!
    const scroller = findScrollParent(views)!
    // Where the bar ends once it has reached its place, also while more stands above it.
    const barBottom = (parseFloat(getComputedStyle(bar).top) || 0) + bar.getBoundingClientRect().height
    const depth = () => scroller.getBoundingClientRect().top + barBottom - views.getBoundingClientRect().top
    const targetDepth = Math.max(0, scrollDepths.current.get(chosen) ?? 0)
    // What stands above the bar stays as it is until a view needs its room.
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
