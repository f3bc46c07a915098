import { type ReactNode, useEffectEvent, useLayoutEffect, useRef } from 'react'
import { PageGestures } from './page-gestures'
import styles from './pager.module.css'

interface PagerProps {
  count: number
  /** Index of the visible page. */
  page: number
  onPageChange: (page: number) => void
  onTap: () => void
  /** Called with the new scale (from 1 to 5) after a zoom gesture, and with 1 when another page is shown. */
  onZoom?: (scale: number) => void
  isLockedByZoom?: boolean
  /** Renders a page. The element with `data-zoom` can be enlarged. */
  children: (page: number) => ReactNode
}

/** Number of pages rendered on each side of the visible one, so that quick swipes don't show empty pages. */
const overscan = 2

/** Pages side by side, which the user can swipe through and enlarge. Fills its parent element. */
export function Pager({
  count,
  page,
  onPageChange,
  onTap,
  onZoom,
  isLockedByZoom = false,
  children,
}: PagerProps) {
  const frame = useRef<HTMLDivElement>(null)
  const track = useRef<HTMLDivElement>(null)
  const gestures = useRef<PageGestures>(null)
  const handlePageChange = useEffectEvent(onPageChange)
  const handleTap = useEffectEvent(onTap)
  const handleZoom = useEffectEvent((scale: number) => onZoom?.(scale))
  const startPage = useEffectEvent(() => page)

  useLayoutEffect(() => {
    const pageGestures = new PageGestures(
      {
        frame: frame.current!,
        track: track.current!,
        count,
        contentOf: (pageIndex) =>
          track.current?.querySelector(`[data-page="${pageIndex}"] [data-zoom]`) ?? null,
        isLockedByZoom,
        onPageChange: (newPage) => handlePageChange(newPage),
        onTap: () => handleTap(),
        onZoom: (scale) => handleZoom(scale),
      },
      startPage(),
    )
    gestures.current = pageGestures
    return () => pageGestures.stop()
  }, [count, isLockedByZoom])

  useLayoutEffect(() => gestures.current?.show(page), [page])

  const first = Math.max(0, page - overscan)
  const last = Math.min(count - 1, page + overscan)
  return (
    <div ref={frame} className={styles.frame}>
      <div ref={track} className={styles.track}>
        {Array.from({ length: last - first + 1 }, (_, index) => {
          const pageIndex = first + index
          return (
            <div
              key={pageIndex}
              className={styles.page}
              data-page={pageIndex}
              style={{ left: `${pageIndex * 100}%` }}
              inert={pageIndex !== page}
            >
              {children(pageIndex)}
            </div>
          )
        })}
      </div>
    </div>
  )
}
