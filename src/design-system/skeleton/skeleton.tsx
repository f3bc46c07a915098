import type { CSSProperties } from 'react'
import { useText } from '../../l10n'
import styles from './skeleton.module.css'

interface SkeletonProps {
  /** Of one of them. */
  height: number
  columns?: number
  gap?: number
}

const maxPhoneHeightPx = 950

/**
 * The places of what is on its way, as many as fill a phone: the page has its shape from the first moment, and nothing
 * moves when it comes.
 */
export function Skeleton({ height, columns = 1, gap = 0 }: SkeletonProps) {
  const t = useText()
  const count = Math.ceil(maxPhoneHeightPx / (height + gap)) * columns
  const sizes = {
    '--columns': columns,
    '--height': `${height}px`,
    '--gap': `${gap}px`,
    // Cells that only a line parts are seen by what is in them.
    '--margin': gap > 1 ? 0 : '8px var(--edge-photo)',
  } as CSSProperties
  return (
    <output aria-label={t('Loading')} className={styles.skeleton} style={sizes}>
      {Array.from({ length: count }, (_, index) => (
        <i key={index} />
      ))}
    </output>
  )
}
