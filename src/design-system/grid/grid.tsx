import type { CSSProperties, ReactNode } from 'react'
import styles from './grid.module.css'

interface GridProps {
  columns: number
  /** Number of columns if the grid is at least 600 px wide. */
  wideColumns?: number
  gap?: number
  rowGap?: number
  className?: string
  children: ReactNode
}

/** Grid with equally wide columns. */
export function Grid({
  columns,
  wideColumns = columns,
  gap = 0,
  rowGap = gap,
  className,
  children,
}: GridProps) {
  const sizes = {
    '--columns': columns,
    '--wide-columns': wideColumns,
    '--gap': `${gap}px`,
    '--row-gap': `${rowGap}px`,
  } as CSSProperties
  return (
    <div className={className ? `${styles.box} ${className}` : styles.box}>
      <div className={styles.grid} style={sizes}>
        {children}
      </div>
    </div>
  )
}
