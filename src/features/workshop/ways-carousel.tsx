import { type ReactNode, useEffect, useEffectEvent, useLayoutEffect, useRef } from 'react'
import { type ScanMode, scanModes } from '../../core/models/scan-mode'
import { prefersReducedMotion } from '../../design-system'
import styles from './ways-carousel.module.css'

interface WaysCarouselProps {
  way: ScanMode
  /** The user has swiped to another. */
  onSwipe: (way: ScanMode) => void
  page: (way: ScanMode) => ReactNode
  /** At the page's right edge; it goes out and comes in with the swipe. */
  strip: (way: ScanMode) => ReactNode
}

/** The ways to build side by side, one a screen. */
export function WaysCarousel({ way, onSwipe, page, strip }: WaysCarouselProps) {
  const scroller = useRef<HTMLDivElement>(null)
  const strips = useRef<HTMLDivElement>(null)
  /** It moves by itself, past pages that nobody has chosen. */
  const isLed = useRef(false)
  const index = scanModes.indexOf(way)

  const place = (behavior: ScrollBehavior) => {
    const { clientWidth, scrollLeft } = scroller.current!
    if (Math.abs(scrollLeft - index * clientWidth) < 1) return
    isLed.current = behavior === 'smooth'
    scroller.current!.scrollTo({ left: index * clientWidth, behavior })
  }
  const placeAtOnce = useEffectEvent(() => place('instant'))
  const follow = useEffectEvent(() => place(prefersReducedMotion() ? 'instant' : 'smooth'))
  // Each time the tab is shown; the way may have changed meanwhile.
  useLayoutEffect(() => placeAtOnce(), [])
  useEffect(() => follow(), [index])

  const scrolled = () => {
    const { clientWidth, scrollLeft } = scroller.current!
    const at = scrollLeft / clientWidth
    strips.current!.style.setProperty('--at', String(at))
    if (isLed.current) isLed.current = Math.abs(at - index) > 0.01
    else if (Math.round(at) !== index) onSwipe(scanModes[Math.round(at)]!)
  }

  return (
    <div className={styles.carousel}>
      <div
        ref={scroller}
        className={styles.pages}
        onScroll={scrolled}
        // Whoever takes hold of it leads it from then on.
        onPointerDown={() => (isLed.current = false)}
      >
        {scanModes.map((mode) => (
          <section key={mode} className={styles.page} inert={mode !== way}>
            {page(mode)}
          </section>
        ))}
      </div>
      <div ref={strips} className={styles.strips} style={{ '--at': index } as React.CSSProperties}>
        {scanModes.map((mode, at) => (
          <div
            key={mode}
            className={styles.strip}
            inert={mode !== way}
            style={{ '--index': at } as React.CSSProperties}
          >
            {strip(mode)}
          </div>
        ))}
      </div>
    </div>
  )
}
