import { useEffect, useRef, type ReactNode } from 'react'
import { followPinch } from './follow-pinch'
import styles from './pinch-zoom.module.css'

/** Two fingers lift a photo out of its list to look closer; it glides back when they let go. */
export function PinchZoom({ children }: { children: ReactNode }) {
  const photo = useRef<HTMLDivElement>(null)
  useEffect(() => followPinch(photo.current!), [])
  return (
    <div>
      <div ref={photo} className={styles.photo}>
        {children}
      </div>
    </div>
  )
}
