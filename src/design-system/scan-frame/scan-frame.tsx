import type { CSSProperties, ReactNode } from 'react'
import styles from './scan-frame.module.css'

interface ScanFrameProps {
  /** Distance between the picture and the dashed line. */
  gap?: number
  radius?: number
  /** Uses a thinner line with short dashes, for thumbnails. */
  fine?: boolean
  className?: string
  children: ReactNode
}

/** Dashed frame around a scan. The CSS property `--scan-frame-colour` sets its colour. */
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
