import { type ReactNode, useEffect, useEffectEvent, useLayoutEffect, useRef } from 'react'
import { type ScanMode, scanModes } from '../../core/models/scan-mode'
import { prefersReducedMotion } from '../../design-system'
import styles from './mode-carousel.module.css'

interface ModeCarouselProps {
  activeMode: ScanMode
  /** The user has swiped to another. */
  onSwipe: (way: ScanMode) => void
  pages: Readonly<Record<ScanMode, ReactNode>>
  /** At a page's right edge; it goes out and comes in with the swipe. */
  strips: Readonly<Record<ScanMode, ReactNode>>
}

/** The ways to build side by side, one a screen. */
export function ModeCarousel({ activeMode, onSwipe, pages, strips }: ModeCarouselProps) {
  const scroller = useRef<HTMLDivElement>(null)
  const edge = useRef<HTMLDivElement>(null)
  /** It moves by itself, past pages that nobody has chosen. */
  const isAutoScrolling = useRef(false)
  const index = scanModes.indexOf(activeMode)

  const scrollPosition = () => scroller.current!.scrollLeft / scroller.current!.clientWidth
  const moveTo = useEffectEvent((page: number, behavior: ScrollBehavior) => {
    const { clientWidth, scrollLeft } = scroller.current!
    if (Math.abs(scrollLeft - page * clientWidth) < 1) return
    isAutoScrolling.current = behavior === 'smooth'
    scroller.current!.scrollTo({ left: page * clientWidth, behavior })
  })
  const placeAtOnce = useEffectEvent(() => moveTo(index, 'instant'))
  // Each time the tab is shown; the way may have changed meanwhile.
  useLayoutEffect(() => placeAtOnce(), [])
  const follow = useEffectEvent((page: number) => {
    // A swipe gets there by itself. Led there as well, it would go on to the next page with what is left of its speed.
    if (isAutoScrolling.current || Math.round(scrollPosition()) !== page)
      moveTo(page, prefersReducedMotion() ? 'instant' : 'smooth')
  })
  useEffect(() => follow(index), [index])

  const scrolled = () => {
    // The browser tells of it late: another tab may be shown by now.
    if (!scroller.current) return
    const at = scrollPosition()
    edge.current!.style.setProperty('--at', String(at))
    if (isAutoScrolling.current) isAutoScrolling.current = Math.abs(at - index) > 0.01
    else if (Math.round(at) !== index) onSwipe(scanModes[Math.round(at)]!)
  }

  return (
    <div className={styles.carousel}>
      <div
        ref={scroller}
        className={styles.pages}
        onScroll={scrolled}
        // Whoever takes hold of it leads it from then on.
        onPointerDown={() => (isAutoScrolling.current = false)}
      >
        {scanModes.map((mode) => (
          <section key={mode} className={styles.page} inert={mode !== activeMode}>
            {pages[mode]}
          </section>
        ))}
      </div>
      <div ref={edge} className={styles.strips} style={{ '--at': index } as React.CSSProperties}>
        {scanModes.map((mode, at) => (
          <div
            key={mode}
            className={styles.strip}
            inert={mode !== activeMode}
            style={{ '--index': at } as React.CSSProperties}
          >
            {strips[mode]}
          </div>
        ))}
      </div>
    </div>
  )
}
