import { useEffect, useRef, type ReactNode } from 'react'
import { attachPinchGesture } from './attach-pinch-gesture'
import styles from './pinch-zoom.module.css'

/**
 * Lets the user enlarge a photo in a list with two fingers. The photo returns to its place when they let go.
 */
export function PinchZoom({ children }: { children: ReactNode }) {
  const photo = useRef<HTMLDivElement>(null)
  useEffect(() => attachPinchGesture(photo.current!), [])
  return (
    <div>
      <div ref={photo} className={styles.photo}>
        {children}
      </div>
    </div>
  )
}
