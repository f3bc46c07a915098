import { type ReactNode, useEffect, useEffectEvent, useRef } from 'react'
import { attachZoomGestures } from './attach-zoom-gestures'
import styles from './pinch-zoom.module.css'

interface ZoomableProps {
  /** From 1 to 5, while it changes. */
  onZoom?: (zoom: number) => void
  /** One finger moves something on the photo, not the photo. */
  isPanDisabled?: boolean
  children: ReactNode
}

/** A photo that is looked at in its place: with two fingers, a double tap or the wheel. */
export function Zoomable({ onZoom, isPanDisabled = false, children }: ZoomableProps) {
  const frame = useRef<HTMLDivElement>(null)
  const content = useRef<HTMLDivElement>(null)
  const getPanDisabled = useEffectEvent(() => isPanDisabled)
  const handleZoom = useEffectEvent((scale: number) => onZoom?.(scale))
  useEffect(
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
