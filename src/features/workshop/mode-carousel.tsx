import { type ReactNode, useEffect, useEffectEvent, useLayoutEffect, useRef } from 'react'
import { type ScanMode, scanModes } from '../../core/models/scan-mode'
import { prefersReducedMotion } from '../../design-system'
import styles from './mode-carousel.module.css'

interface ModeCarouselProps {
  activeMode: ScanMode
  /** The user has swiped to another. */
  onSwipe: (mode: ScanMode) => void
  pages: Readonly<Record<ScanMode, ReactNode>>
  /** At a page's right edge; it goes out and comes in with the swipe. */
  strips: Readonly<Record<ScanMode, ReactNode>>
}

/** The ways to build side by side, one a screen. */
export function ModeCarousel({ activeMode, onSwipe, pages, strips }: ModeCarouselProps) {
  const scroller = useRef<HTMLDivElement>(null)
  const stripsElement = useRef<HTMLDivElement>(null)
  /** It moves by itself, past pages that nobody has chosen. */
  const isAutoScrolling = useRef(false)
  const activeIndex = scanModes.indexOf(activeMode)

  const scrollPosition = () => scroller.current!.scrollLeft / scroller.current!.clientWidth
  const scrollTo = useEffectEvent((page: number, behavior: ScrollBehavior) => {
    const { clientWidth, scrollLeft } = scroller.current!
    if (Math.abs(scrollLeft - page * clientWidth) < 1) return
    isAutoScrolling.current = behavior === 'smooth'
    scroller.current!.scrollTo({ left: page * clientWidth, behavior })
  })
  const jumpToActiveMode = useEffectEvent(() => scrollTo(activeIndex, 'instant'))
  // Each time the tab is shown; the way may have changed meanwhile.
  useLayoutEffect(() => jumpToActiveMode(), [])
  const followActiveMode = useEffectEvent((page: number) => {
    // A swipe gets there by itself. Led there as well, it would go on to the next page with what is left of its speed.
    if (isAutoScrolling.current || Math.round(scrollPosition()) !== page)
      scrollTo(page, prefersReducedMotion() ? 'instant' : 'smooth')
  })
  useEffect(() => followActiveMode(activeIndex), [activeIndex])

  const handleScroll = () => {
    // The browser tells of it late: another tab may be shown by now.
    if (!scroller.current) return
    const position = scrollPosition()
    stripsElement.current!.style.setProperty('--position', String(position))
    if (isAutoScrolling.current) isAutoScrolling.current = Math.abs(position - activeIndex) > 0.01
    else if (Math.round(position) !== activeIndex) onSwipe(scanModes[Math.round(position)]!)
  }

  return (
    <div className={styles.carousel}>
      <div
        ref={scroller}
        className={styles.pages}
        onScroll={handleScroll}
        // Whoever takes hold of it leads it from then on.
        onPointerDown={() => (isAutoScrolling.current = false)}
      >
        {scanModes.map((mode) => (
          <section key={mode} className={styles.page} inert={mode !== activeMode}>
            {pages[mode]}
          </section>
        ))}
      </div>
      <div
        ref={stripsElement}
        className={styles.strips}
        style={{ '--position': activeIndex } as React.CSSProperties}
      >
        {scanModes.map((mode, index) => (
          <div
            key={mode}
            className={styles.strip}
            inert={mode !== activeMode}
            style={{ '--index': index } as React.CSSProperties}
          >
            {strips[mode]}
          </div>
        ))}
      </div>
    </div>
  )
}
