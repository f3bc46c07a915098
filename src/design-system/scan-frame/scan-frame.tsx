import type { CSSProperties, ReactNode } from 'react'
import styles from './scan-frame.module.css'

interface ScanFrameProps {
  /** Between the picture and its cutting marks. */
  gap?: number
  radius?: number
  /** Fine dashes, for thumbnails. */
  fine?: boolean
  className?: string
  children: ReactNode
}

/** Dashed cutting marks round a scan. They take the colour of the text around them. */
export function ScanFrame({ gap = 10, radius = 25, fine, className, children }: ScanFrameProps) {
  return (
    <div
      className={className ? `${styles.frame} ${className}` : styles.frame}
      style={{ padding: gap, '--stroke': `${fine ? 1 : 1.5}px` } as CSSProperties}
    >
      {children}
      <svg className={styles.dashes} aria-hidden>
        <rect rx={radius} strokeDasharray={fine ? '2.3' : '12 8'} />
      </svg>
    </div>
  )
}
