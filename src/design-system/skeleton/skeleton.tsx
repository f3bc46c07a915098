import type { CSSProperties } from 'react'
import { useText } from '../../l10n'
import styles from './skeleton.module.css'

interface SkeletonProps {
  /** Height of a row in pixels. */
  height: number
  columns?: number
  gap?: number
}

const maxPhoneHeightPx = 950

/**
 * Placeholder for a list that is still loading. It fills the screen, so that the layout doesn't shift when
 * the list appears.
 */
export function Skeleton({ height, columns = 1, gap = 0 }: SkeletonProps) {
  const t = useText()
  const count = Math.ceil(maxPhoneHeightPx / (height + gap)) * columns
  const sizes = {
    '--columns': columns,
    '--height': `${height}px`,
    '--gap': `${gap}px`,
    // Rows that would otherwise touch get a margin.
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
