import { type ReactNode, useEffect, useEffectEvent, useLayoutEffect, useRef } from 'react'
import { type ScanMode, scanModes } from '../../core/models/scan-mode'
import { prefersReducedMotion } from '../../design-system'
import styles from './mode-carousel.module.css'

interface ModeCarouselProps {
  activeMode: ScanMode
  /** Called when the user has swiped to another mode. */
  onSwipe: (mode: ScanMode) => void
  pages: Readonly<Record<ScanMode, ReactNode>>
  /**
   * One paper strip for each mode, at the right edge of its page. It slides out and in when the user swipes.
   */
  strips: Readonly<Record<ScanMode, ReactNode>>
}

/** Swipeable pages, one for each mode. */
export function ModeCarousel({ activeMode, onSwipe, pages, strips }: ModeCarouselProps) {
  const scroller = useRef<HTMLDivElement>(null)
  const stripsElement = useRef<HTMLDivElement>(null)
  /** Whether the carousel scrolls by itself. The pages that it passes must not be selected. */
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
  // Runs each time the tab is shown, because the mode may have changed while it was hidden.
  useLayoutEffect(() => jumpToActiveMode(), [])
  const followActiveMode = useEffectEvent((page: number) => {
    // A swipe reaches the page by itself. Scrolling there as well would add to its momentum and end on the
    // next page.
    if (isAutoScrolling.current || Math.round(scrollPosition()) !== page)
      scrollTo(page, prefersReducedMotion() ? 'instant' : 'smooth')
  })
  useEffect(() => followActiveMode(activeIndex), [activeIndex])

  const handleScroll = () => {
    // Browsers send scroll events late, when the carousel may already be hidden.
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
        // A touch ends the automatic scrolling, and the user's swipe selects the page.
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
