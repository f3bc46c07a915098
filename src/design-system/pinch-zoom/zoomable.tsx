import { type ReactNode, useEffectEvent, useLayoutEffect, useRef } from 'react'
import { attachZoomGestures } from './attach-zoom-gestures'
import styles from './pinch-zoom.module.css'

interface ZoomableProps {
  /** Called with the new scale, from 1 to 5. */
  onZoom?: (zoom: number) => void
  /**
   * Ignores double taps and drags with a single finger, for example while the user moves a frame on the
   * photo.
   */
  isPanDisabled?: boolean
  children: ReactNode
}

/** Photo that users can enlarge in place with two fingers, a double tap or the mouse wheel. */
export function Zoomable({ onZoom, isPanDisabled = false, children }: ZoomableProps) {
  const frame = useRef<HTMLDivElement>(null)
  const content = useRef<HTMLDivElement>(null)
  const getPanDisabled = useEffectEvent(() => isPanDisabled)
  const handleZoom = useEffectEvent((scale: number) => onZoom?.(scale))
  useLayoutEffect(
    () =>
      attachZoomGestures({
        frame: frame.current!,
        content: content.current!,
        isPanDisabled: () => getPanDisabled(),
        onZoom: (scale) => handleZoom(scale),
      }),
    [],
  )
  return (
    <div ref={frame} className={styles.zoomable}>
      <div ref={content} className={styles.zoomed}>
        {children}
      </div>
    </div>
  )
}
